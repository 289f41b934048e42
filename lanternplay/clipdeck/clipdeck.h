#pragma once

#include <cstdint>

// libclipdeck.so plays a file, or an http or https address, in real time. RuvoVideoPlayer loads it from its own folder,
// so another of that name can take its place. Any call may come on any thread and at any time, also from a callback,
// and with a handle that is null or closed.
extern "C" {
#pragma GCC visibility push(default)

// They come on a thread of the player's. Their results mean nothing.
struct ClipdeckPlayer;
// Rows from the top without gaps, of the bytes B, G, R and 255. They last for the call.
using ClipdeckFrameFn = int(void *user, const void *pixels, int width, int height);
// Five times a second from the opening on, also while paused. Seconds.
using ClipdeckProgressFn = int(void *user, int unused, uint8_t isPaused, double currentTime, double wholeTime);
// Once: at the end, or for what cannot be opened or read on. After a seek the end comes anew.
using ClipdeckCompletionFn = int(void *user, int hasFailed);

void clipdeck_init();
// Closes all players.
void clipdeck_uninit();
// Returns before the input is open.
ClipdeckPlayer *clipdeck_getplayer(const char *url, int unused, ClipdeckFrameFn *onFrame,
                                   ClipdeckProgressFn *onProgress, ClipdeckCompletionFn *onCompletion, void *user);
// No callback comes after it.
void clipdeck_do_exit(ClipdeckPlayer *player);

void clipdeck_set_volume(int volume);                             // of all players; 128 is full
void ffplay_stream_seek(ClipdeckPlayer *player, double fraction); // of the length, 0 to 1
int clipdeck_is_pause(ClipdeckPlayer *player);
void clipdeck_toggle_pause(ClipdeckPlayer *player);

#pragma GCC visibility pop
}
