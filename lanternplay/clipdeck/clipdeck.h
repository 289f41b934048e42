#pragma once

#include <cstdint>

// libclipdeck.so plays a file, or an http or https URL, in real time. RuvoVideoPlayer loads it from its own folder, so
// it can be replaced by another library of the same name. All functions are thread-safe and can be called in callbacks.
// Handles may be null or closed.
extern "C" {
#pragma GCC visibility push(default)

// Callbacks are called on a thread of the player. Their return values are ignored.
struct ClipdeckPlayer;
// The top row comes first, without padding, and with the bytes B, G, R, 255 for each pixel. The pixels are only valid
// during the call.
using ClipdeckFrameFn = int(void *user, const void *pixels, int width, int height);
// Called five times a second after opening, even while paused. Times are in seconds.
using ClipdeckProgressFn = int(void *user, int unused, uint8_t isPaused, double currentTime, double wholeTime);
// Called once: at the end, or if the input cannot be opened or read. After a seek, it can be called again.
using ClipdeckCompletionFn = int(void *user, int hasFailed);

void clipdeck_init();
// Closes all players.
void clipdeck_uninit();
// Returns before the input is open.
ClipdeckPlayer *clipdeck_getplayer(const char *url, int unused, ClipdeckFrameFn *onFrame,
                                   ClipdeckProgressFn *onProgress, ClipdeckCompletionFn *onCompletion, void *user);
// Afterwards there are no more callbacks.
void clipdeck_do_exit(ClipdeckPlayer *player);

void clipdeck_set_volume(int volume);                             // for all players; 128: full volume
void ffplay_stream_seek(ClipdeckPlayer *player, double fraction); // fraction of the length, 0 to 1
int clipdeck_is_pause(ClipdeckPlayer *player);
void clipdeck_toggle_pause(ClipdeckPlayer *player);

#pragma GCC visibility pop
}
