// A fake of clipdeck that logs its calls to calls.txt. A new player makes all its callbacks immediately. With the
// address "bad" it reports a failure. With "stuck" it logs its process id, and never returns from closing.

#include "lanternplay/clipdeck/clipdeck.h"

#include <cmath>
#include <fstream>
#include <unistd.h>

static bool s_isPaused = false, s_isStuck = false;

template <class... Parts>
static void Record(const Parts &...parts) {
    std::ofstream file("calls.txt", std::ios::app);
    (file << ... << parts) << ';';
}

ClipdeckPlayer *clipdeck_getplayer(const char *url, int zero, ClipdeckFrameFn *onFrame, ClipdeckProgressFn *onProgress,
                                   ClipdeckCompletionFn *onCompletion, void *user) {
    Record("getplayer ", url, ' ', zero);
    if ((s_isStuck = url == std::string("stuck"))) Record("in ", getpid());
    const uint32_t pixels[2] = {7, 7};
    onFrame(user, pixels, 2, 1);
    const double times[][2] = {{61, 60}, {-1, 60}, {0, -1}, {NAN, 60}, {12.5, 60}};
    for (const auto &[current, whole] : times) onProgress(user, 5, 0, current, whole);
    onCompletion(nullptr, 1);
    onCompletion(user, url == std::string("bad"));
    return reinterpret_cast<ClipdeckPlayer *>(&s_isPaused);
}

void clipdeck_init() { Record("init"); }
void clipdeck_uninit() { Record("uninit"); }
void clipdeck_do_exit(ClipdeckPlayer *player) {
    Record("exit ", player != nullptr);
    while (s_isStuck) pause();
}
void clipdeck_set_volume(int volume) { Record("volume ", volume); }
void ffplay_stream_seek(ClipdeckPlayer *, double fraction) { Record("seek ", fraction); }
int clipdeck_is_pause(ClipdeckPlayer *) { return s_isPaused ? 2 : 0; }
void clipdeck_toggle_pause(ClipdeckPlayer *) { Record("paused ", s_isPaused = !s_isPaused); }
