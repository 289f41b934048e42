/*
 * Drives a frame decoder and turns what it reports into media events that carry the player's id.
 * Open creates the decoder on demand and makes the player its listener. The callbacks then keep
 * the duration, the position and the shown picture up to date. The flags for a pending seek and
 * for completion decide which events are posted and whether Start rewinds.
 */
#include "engine/kvmedia/VideoPlayerBase.h"

#include "engine/common/Truncate.h"
#include "engine/kvmedia/RecentVideos.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace kivo::media {

static PlayerId s_lastId = 0;

VideoPlayerBase::VideoPlayerBase(DecoderFactory createDecoder)
    : id_(++s_lastId), createDecoder_(std::move(createDecoder)) {}

VideoPlayerBase::~VideoPlayerBase() {
    // The decoder is destroyed after this body, so it must not report to a half-destroyed player
    // while it shuts down.
    if (decoder_) decoder_->SetDecoderListener(nullptr);
}

bool VideoPlayerBase::EnsureDecoder() {
    if (decoder_) return true;
    decoder_ = createDecoder_();
    if (!decoder_) return false;
    decoder_->SetDecoderListener(this);
    decoder_->SetOutputPixelFormat(PictureFormat::BGRA);
    decoder_->SetFrameListener(this);
    // A volume that was set before the first Open has only been stored, so it is applied here.
    decoder_->SetVolume(volume_);
    return true;
}

void VideoPlayerBase::Post(MediaEventKind kind, int32_t first, int32_t second) const {
    PostMediaEvent(kind, VideoPlayerEvent{id_, first, second});
}

bool VideoPlayerBase::Open(const std::string &path) {
    if (path.empty() || !EnsureDecoder()) return false;
    isSeekPending_ = isCompleted_ = false; // these belong to the old file
    if (!decoder_->Open(path)) return false;
    recent_videos::OnOpened(path);
    return true;
}

void VideoPlayerBase::SetVolume(float left, float /*right*/) {
    // NaN would pass through std::clamp, because its comparisons with the bounds are false.
    if (std::isnan(left)) return;
    volume_ = std::clamp(left, 0.f, 1.f); // a script that fades out may pass a negative volume
    if (decoder_) decoder_->SetVolume(volume_);
}

void VideoPlayerBase::Rewind() {
    if (decoder_) decoder_->SeekToFraction(0);
    isCompleted_ = false;
}

void VideoPlayerBase::Resume() {
    if (!decoder_) return;
    if (decoder_->IsPaused())
        decoder_->TogglePause();
    else
        decoder_->StartPlaying(false);
}

void VideoPlayerBase::Start() {
    if (isCompleted_) Rewind();
    Resume();
}

void VideoPlayerBase::PrepareAndStart() {
    Rewind();
    Prepare();
    Resume();
}

void VideoPlayerBase::Pause() {
    if (decoder_ && !decoder_->IsPaused()) decoder_->TogglePause();
}

void VideoPlayerBase::Stop() {
    Pause();
    isCompleted_ = true;
}

void VideoPlayerBase::SeekTo(int32_t time) {
    // A positive duration_ also means that OnProgress has run, so decoder_ is not null. Seeking to
    // 500 of 2000 ms gives the fraction 0.25.
    if (duration_ <= 0 || time < 0) return;
    decoder_->SeekToFraction(double(time) / duration_);
    isCompleted_ = false;
    isSeekPending_ = true;
}

void VideoPlayerBase::Reset() {
    if (decoder_) decoder_->Close();
    isCompleted_ = false;
    OnFrameRenderingData(shown_ = {});
}

void VideoPlayerBase::OnProgress(int64_t start, int64_t current, int64_t end) {
    if (std::exchange(isSeekPending_, false)) Post(MEDIA_EVENT_VIDEOPLAYER_SEEK_COMPLETE);
    const auto sinceStart = [&](int64_t timestamp) {
        constexpr double kRounding = 1e-6; // so that 2.01 s are not 2009 ms
        const double time = decoder_->TimestampToSeconds(timestamp - start) * 1000 + kRounding;
        return common::TruncateWithin(time, 0);
    };
    duration_ = sinceStart(end);
    position_ = sinceStart(current);
}

// Looping posts no completion. Otherwise the flag lets one through until a rewind, SeekTo, Open or
// Reset clears it; after Stop none is posted.
void VideoPlayerBase::OnEndOfStream() {
    position_ = duration_;
    if (isLooping_)
        decoder_->SeekToFraction(0);
    else if (!std::exchange(isCompleted_, true))
        Post(MEDIA_EVENT_VIDEOPLAYER_COMPLETION);
}

void VideoPlayerBase::OnFrameDone() {
    // The size is saved first, because GetFrame overwrites shown_.
    const platform::Size before = GetVideoSize();
    if (decoder_->GetFrame(&shown_)) OnFrameRenderingData(shown_);
    decoder_->ReleaseFrame();
    if (GetVideoSize() != before) Post(MEDIA_EVENT_VIDEOPLAYER_VIDEO_SIZE_CHANGED, shown_.width, shown_.height);
}

} // namespace kivo::media
