#include "lanternplay/tessplay/LiveStream.h"
#include "lanternplay/util/CallbackThread.h"

using kivo::lanternplay::CallbackThread;
using kivo::lanternplay::LiveStream;

static constexpr int kFullVolume = 255;

struct TessPlayer {
    std::shared_ptr<LiveStream> stream;
    CallbackThread thread;
};

TessPlayer *ff_open(const PlayerOpenParams *params) {
    if (!params) return nullptr;
    const auto stream = std::make_shared<LiveStream>(*params);
    return params->p2p_input ? new TessPlayer{stream} : new TessPlayer{stream, CallbackThread(stream)};
}

void ff_close(TessPlayer *player) { delete player; }

void ff_set_volume(TessPlayer *player, int volume) {
    if (player) player->stream->SetVolume(double(std::clamp(volume, 0, kFullVolume)) / kFullVolume);
}

void ff_set_low_delay(TessPlayer *, int) {}

void ff_add_p2p_frame(TessPlayer *, intptr_t, intptr_t, intptr_t) {}

int ff_get_buf_len(TessPlayer *player) { return player ? player->stream->GetBufferedTime() : 0; }

const char *ff_version() { return "tessplay 1.0"; }
