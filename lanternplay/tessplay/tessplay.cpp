/*
 * Wraps a LiveStream in a C interface: ff_open starts a thread that runs the stream, and the other
 * functions reach it through the handle.
 */
#include "lanternplay/tessplay/LiveStream.h"
#include "platform/Worker.h"

using kivo::lanternplay::LiveStream;

static constexpr int kFullVolume = 255;

struct TessPlayer {
    std::shared_ptr<LiveStream> stream;
    platform::Worker thread;
};

TessPlayer *ff_open(const PlayerOpenParams *params) {
    if (!params) return nullptr;
    const auto stream = std::make_shared<LiveStream>(*params);
    // With p2p_input no thread is started, so Run is never called. The handle still works, but the
    // buffered time stays 0.
    return params->p2p_input
               ? new TessPlayer{stream}
               : new TessPlayer{stream, platform::Worker([stream](std::stop_token stop) { stream->Run(stop); })};
}

void ff_close(TessPlayer *player) { delete player; }

void ff_set_volume(TessPlayer *player, int volume) {
    // Maps 0 to 255 onto 0 to 1, after limiting it: 51 gives 0.2, and 300 gives 1.
    if (player) player->stream->SetVolume(double(std::clamp(volume, 0, kFullVolume)) / kFullVolume);
}

void ff_set_low_delay(TessPlayer *, int) {}

void ff_add_p2p_frame(TessPlayer *, intptr_t, intptr_t, intptr_t) {}

int ff_get_buf_len(TessPlayer *player) { return player ? player->stream->GetBufferedTime() : 0; }

const char *ff_version() { return "tessplay 1.0"; }
