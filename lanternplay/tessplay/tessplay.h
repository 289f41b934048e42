#pragma once

#include <cstdint>

// libtessplay.so plays a live stream: FLV over http, https or rtmp, and nothing else. LanternPlayApp loads it from its
// own folder, so another of that name can take its place. Any thread may call, a callback too; a null player is
// ignored.
extern "C" {

struct TessPlayer;

#pragma GCC visibility push(default)

// Both come on a thread of the player's. Rows from the top without gaps, of the bytes B, G, R and 255.
using TessFrameFn = void(void *user, const void *pixels, int width, int height);
// A JSON object, by its "type":
//
//     otherParameters      once, before the next: conn_wait (microseconds), bufferWaitFirst (ms), src_width, src_height
//     buffingPercentage    value 100, before the first frame
//     statistics           each second from then on
//     onBuffering, stopBuffering    around a stall
//     loadFailed           it cannot be opened
//     playFailed           it has ended, or stalled for ten seconds. Nothing follows either failure
using TessNotifyFn = void(void *user, const char *json);

// Read during ff_open. Here the folders, the tuning but for canfwd, and the enhancement have no effect.
struct PlayerOpenParams {
    const char *url;
    const char *log_dir;
    const char *output_dir;
    intptr_t reserved0;
    TessNotifyFn *notify_cb;
    TessFrameFn *frame_cb;
    intptr_t reserved1;
    void *user;
    intptr_t reserved2[3];
    intptr_t use_dxva;
    intptr_t reserved3[2];
    intptr_t canfwd; // whether what a stall has held up may be left out
    intptr_t maskinterval, fwdnew, fwdexttime, minjitter, maxjitter;
    intptr_t constants[2];
    intptr_t enhancer_on, sharpen, saturation, contrast, luma;
    intptr_t p2p_input; // the frames come through ff_add_p2p_frame, and the address is not opened
    intptr_t reserved4;
};
static_assert(sizeof(PlayerOpenParams) == 29 * sizeof(void *));

// Returns before the stream is open.
TessPlayer *ff_open(const PlayerOpenParams *params);
// No callback comes after it.
void ff_close(TessPlayer *player);
void ff_set_volume(TessPlayer *player, int volume); // 255 is full
void ff_set_low_delay(TessPlayer *player, int isOn);
// There is no transport that could give the three values a meaning: the frame is dropped.
void ff_add_p2p_frame(TessPlayer *player, intptr_t a, intptr_t b, intptr_t c);
int ff_get_buf_len(TessPlayer *player); // milliseconds that have come and not been played
const char *ff_version();

#pragma GCC visibility pop
}
