#include "lanternplay/live/session/StreamPlayer.h"

#include "engine/common/Truncate.h"
#include "lanternplay/util/PlayerText.h"
#include "lanternplay/util/TraceLog.h"

#include <utility>

namespace kivo::lanternplay {

using TraceLog::kInfo;

static constexpr int kFullVolume = 255;

StreamPlayer::StreamPlayer(const StreamLibrary &library, UdpManager &relay, const Setup &setup)
    : library_(library), relay_(relay), setup_(setup), logDir_(GetProgramDir()), outputDir_(logDir_ + '/'),
      volume_(kFullVolume) {}

PlayerOpenParams StreamPlayer::MakeParams(const char *url) const {
    const auto &[tuning, colors, onNotify, onFrame, user] = setup_;
    TraceLog::Write(kInfo, "(canfwd, fwdnew, minJitter, maxJitter, fwdexttime, maskinterval):(%d, %d, %d, %d, %d, %d)",
                    tuning.canfwd, tuning.fwdnew, tuning.minjitter, tuning.maxjitter, tuning.fwdexttime,
                    tuning.maskinterval);
    return {.url = url,
            .log_dir = logDir_.c_str(),
            .output_dir = outputDir_.c_str(),
            .notify_cb = onNotify,
            .frame_cb = onFrame,
            .user = user,
            .use_dxva = colors.use_dxva,
            .canfwd = tuning.canfwd,
            .maskinterval = tuning.maskinterval,
            .fwdnew = tuning.fwdnew,
            .fwdexttime = tuning.fwdexttime,
            .minjitter = tuning.minjitter,
            .maxjitter = tuning.maxjitter,
            .constants = {1500, 5000},
            .enhancer_on = colors.enhancer_on,
            .sharpen = colors.sharpen_enable ? colors.sharpen_level : 0,
            .saturation = colors.saturation_enable ? colors.saturation_level : 0,
            .contrast = colors.contrast_enable ? colors.contrast_level : 0,
            .luma = colors.contrast_enable ? colors.luma_increment : 0};
}

void StreamPlayer::Open(const PlayerOpenParams &params) {
    player_ = library_.ff_open(&params);
    if (player_) library_.ff_set_volume(player_, volume_);
}

void StreamPlayer::OpenUrl(const std::string &url) {
    const PlayerOpenParams params = MakeParams(url.c_str());
    TraceLog::Write(kInfo, "log_dir: %s,  output_dir: %s", params.log_dir, params.output_dir);
    std::lock_guard lock(mutex_);
    // May have been opened by a late callback, if the relay layer has other users.
    if (player_) library_.ff_close(player_);
    Open(params);
}

void StreamPlayer::OpenP2PPlayer() {
    {
        std::lock_guard lock(mutex_);
        if (player_) return;
        PlayerOpenParams params = MakeParams("file");
        params.p2p_input = 1;
        Open(params);
        if (!player_) return;
        library_.ff_set_low_delay(player_, 0);
    }
    relay_.SetDelayMode(0);
}

void StreamPlayer::Close(const char *logText) {
    std::unique_lock lock(mutex_);
    TessPlayer *player = std::exchange(player_, nullptr);
    lock.unlock();
    if (!player) return;
    TraceLog::Write(kInfo, "%s", logText);
    library_.ff_close(player);
}

void StreamPlayer::SetVolume(float volume) {
    std::lock_guard lock(mutex_);
    volume_ = common::Truncate<int>(volume * kFullVolume);
    if (player_) library_.ff_set_volume(player_, volume_);
}

void StreamPlayer::ClearLowDelay() {
    std::lock_guard lock(mutex_);
    if (player_) library_.ff_set_low_delay(player_, 0);
}

std::string StreamPlayer::GetVersion() const {
    const char *version = library_.ff_version();
    return version ? version : "";
}

void StreamPlayer::SetStream(P2PStreamId stream) {
    TraceLog::Write(kInfo, "create a new stream id = %x\n", uint32_t(stream));
    std::unique_lock lock(mutex_);
    stream_ = stream;
    lock.unlock();
    OpenP2PPlayer();
}

bool StreamPlayer::IsStream(P2PStreamId stream) const {
    std::lock_guard lock(mutex_);
    return stream == stream_;
}

void StreamPlayer::AddFrame(P2PStreamId stream, const P2PFrame &frame) {
    std::unique_lock lock(mutex_);
    if (!player_ || stream_ == 0) {
        lock.unlock();
        SetStream(stream);
        lock.lock();
    }
    if (player_ && stream == stream_) library_.ff_add_p2p_frame(player_, frame.a, frame.b, frame.c);
}

int StreamPlayer::GetBufLen(P2PStreamId stream) const {
    std::lock_guard lock(mutex_);
    return player_ && stream == stream_ ? library_.ff_get_buf_len(player_) : 0;
}

} // namespace kivo::lanternplay
