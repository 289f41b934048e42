#include "engine/video/ffmpeg/Playback.h"

#include "engine/video/VideoLog.h"

#include <utility>

namespace kivo::media {

namespace {

using namespace std::chrono_literals;

// After this many read errors in a row, with this pause between them, the input counts as ended.
constexpr int kMaxReadErrors = 20;
constexpr auto kRetryPause = 10ms;

} // namespace

Playback::Playback(std::unique_ptr<MediaInput> input, IAudioPlayer &output, std::function<double()> clock)
    : input_(std::move(input)), timeline_(std::move(clock)), audioTrack_(input_->GetAudioTracks().empty() ? -1 : 0) {
    if (input_->GetVideo()) video_.emplace(*input_, timeline_);
    if (audioTrack_ >= 0) audio_.emplace(*input_, output, timeline_);
}

Playback::~Playback() { input_->Abort(); }

bool Playback::OpenCodecs(bool needsDevice) {
    return (!video_ || video_->OpenCodec()) && (!audio_ || audio_->Open(needsDevice));
}

void Playback::Start(PictureFormat format) {
    format_ = format;
    thread_.Start([this](std::stop_token stop) { Run(stop); });
}

void Playback::SetPaused(bool isPaused) {
    timeline_.SetPaused(isPaused);
    std::lock_guard lock(mutex_);
    resumesSound_ = !isPaused && isSeeking_;
    if (audio_ && !resumesSound_) audio_->SetPaused(isPaused);
}

void Playback::RequestSeek(Seek seek) {
    std::lock_guard lock(mutex_);
    seek.reopensVideo |= seek_ && seek_->reopensVideo;
    seek_ = seek;
    isSeeking_ = true;
    interruption_.request_stop();
}

bool Playback::IsSeeking() const {
    std::lock_guard lock(mutex_);
    return isSeeking_;
}

void Playback::Run(std::stop_token stop) {
    LogPrint(0, "[ffmpeg_threads]Parse thread started");
    const std::stop_callback onStop(stop, [this] {
        std::lock_guard lock(mutex_);
        interruption_.request_stop();
    });
    input_->FindDuration();
    StartDecoding(input_->GetStart());
    for (std::unique_lock lock(mutex_); !stop.stop_requested(); lock.lock()) {
        const std::optional<Seek> seek = std::exchange(seek_, std::nullopt);
        isSeeking_ = seek.has_value();
        if (!isSeeking_ && std::exchange(resumesSound_, false) && audio_) audio_->SetPaused(false);
        interruption_ = {};
        const std::stop_token interruption = interruption_.get_token();
        lock.unlock();
        if (seek)
            hasSeekFailed_ = !PerformSeek(*seek);
        else
            Feed(interruption);
    }
}

// If the seek fails, playback continues at the old position.
bool Playback::PerformSeek(const Seek &seek) {
    if (!input_->SeekTo(seek.target)) return false;
    held_.reset();
    if (audio_) audio_->Stop();
    if (video_) video_->Stop();
    if (video_ && seek.reopensVideo) video_->OpenCodec();
    StartDecoding(seek.target);
    return true;
}

void Playback::StartDecoding(int64_t position) {
    const double time = input_->GetReference().ToSeconds(position);
    if (audio_) audio_->Start(time, !input_->IsBeginning(position));
    if (video_) video_->Start(format_, time);
}

// Does not return until it is interrupted.
void Playback::Feed(std::stop_token interruption) {
    for (int errors = 0; errors < kMaxReadErrors;) {
        if (interruption.stop_requested()) return;
        if (held_) {
            PacketQueue *queue = FindQueue(*held_);
            if (!queue || queue->Push(held_, interruption)) held_.reset();
            continue;
        }
        Packet packet(av_packet_alloc());
        const int result = input_->Read(*packet);
        if (result == AVERROR_EOF) break;
        errors = result < 0 ? errors + 1 : 0;
        if (errors)
            platform::SleepFor(kRetryPause, interruption);
        else
            held_ = std::move(packet);
    }
    if (video_) video_->GetPackets().End();
    if (audio_) audio_->GetPackets().End();
    while (platform::SleepFor(1h, interruption)) continue;
}

PacketQueue *Playback::FindQueue(const AVPacket &packet) {
    if (video_ && packet.stream_index == input_->GetVideo()->index) return &video_->GetPackets();
    if (audio_ && packet.stream_index == input_->GetAudioTracks()[size_t(audioTrack_)].index)
        return &audio_->GetPackets();
    return nullptr;
}

} // namespace kivo::media
