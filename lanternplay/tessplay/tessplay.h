#pragma once

#include <cstdint>

// libtessplay.so plays a live stream, which must be FLV over http, https, or rtmp. LanternPlayApp loads it from its own
// folder, so it can be replaced by another library of the same name. Thread-safe, and can be called in callbacks. If
// the player is null, functions do nothing.
extern "C" {

struct TessPlayer;

#pragma GCC visibility push(default)

// Both callbacks are called on a thread of the player. The top row comes first, without padding, and with the bytes B,
// G, R, 255 for each pixel.
using TessFrameFn = void(void *user, const void *pixels, int width, int height);
// `json` is a JSON object with one of these values for "type":
//
//     otherParameters      sent once, before the next one: conn_wait (microseconds), bufferWaitFirst (ms), src_width,
//                          src_height
//     buffingPercentage    value 100, before the first frame
//     statistics           every second from then on
//     onBuffering, stopBuffering    at the start and end of a stall
//     loadFailed           the stream cannot be opened
//     playFailed           the stream has ended, or has stalled for ten seconds
//
// Nothing is sent after loadFailed or playFailed.
using TessNotifyFn = void(void *user, const char *json);

// Only read during ff_open. In this implementation, the folders, the tuning (except for canfwd), and the image
// enhancement have no effect.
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
    intptr_t canfwd; // whether data that was delayed by a stall may be skipped
    intptr_t maskinterval, fwdnew, fwdexttime, minjitter, maxjitter;
    intptr_t constants[2];
    intptr_t enhancer_on, sharpen, saturation, contrast, luma;
    intptr_t p2p_input; // frames are added with ff_add_p2p_frame, and `url` is not opened
    intptr_t reserved4;
};
static_assert(sizeof(PlayerOpenParams) == 29 * sizeof(void *));

// Returns before the stream is open.
TessPlayer *ff_open(const PlayerOpenParams *params);
// Afterwards there are no more callbacks.
void ff_close(TessPlayer *player);
void ff_set_volume(TessPlayer *player, int volume); // 255: full volume
void ff_set_low_delay(TessPlayer *player, int isOn);
// Drops the frame, because this implementation has no transport that defines the three values.
void ff_add_p2p_frame(TessPlayer *player, intptr_t a, intptr_t b, intptr_t c);
int ff_get_buf_len(TessPlayer *player); // data that has arrived but not been played, in milliseconds
const char *ff_version();

#pragma GCC visibility pop
}
