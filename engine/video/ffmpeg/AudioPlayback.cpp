#include "engine/video/ffmpeg/AudioPlayback.h"

#include "engine/video/VideoLog.h"

#include <utility>

namespace kivo::media {

// In seconds. Shorter gaps are ignored, because packets of live streams arrive in bursts.
static constexpr double kMinGap = 0.2;

AudioPlayback::~AudioPlayback() {
    thread_ = {};
    output_.Close();
    output_.SetCallback(nullptr);
}

bool AudioPlayback::Open(bool needsDevice) {
    LogPrint(0, "[ffmpeg_opening]Audio steam number: %d", tracks_.front().index);
    output_.SetCallback(this);
    return OpenCodec(tracks_.front()) &&
           (output_.Open(Resampler::kBytesPerSample, Resampler::kRate, Resampler::kChannels) || !needsDevice);
}

bool AudioPlayback::OpenCodec(const Track &track) {
    track_ = &track;
    const AVCodecID id = track.parameters->codec_id;
    const AVCodec *kind = avcodec_find_decoder(id);
    codec_.reset(avcodec_alloc_context3(nullptr));
    codec_->pkt_timebase = track.timeBase;
    if (kind && avcodec_parameters_to_context(codec_.get(), track.parameters.get()) >= 0 &&
        avcodec_open2(codec_.get(), kind, nullptr) >= 0)
        return true;
    codec_.reset();
    kind ? LogError("Audio codec 0x%x open failed", id) : LogError("Audio codec 0x%x not found", id);
    return false;
}

void AudioPlayback::Start(double time, bool isMidway) {
    audioClock_ = writtenTime_ = time;
    hasClock_ = false;
    isExact_ = isMidway && isAlone_;
    leadBytes_ = 0;
    if (isMidway) output_.FadeIn();
    resampler_.emplace();
    thread_.Start([this](std::stop_token stop) { Run(stop); });
}

void AudioPlayback::Stop() {
    thread_ = {};
    packets_.Clear();
    if (codec_) avcodec_flush_buffers(codec_.get());
    output_.Reset();
    skip_ = 0;
    hasEnded_ = false;
}

void AudioPlayback::SetPaused(bool isPaused) {
    isPaused ? output_.Pause() : output_.Resume();
    std::lock_guard lock(pauseMutex_);
    isPaused_ = isPaused;
    resumed_.notify_all();
}

void AudioPlayback::Run(std::stop_token stop) {
    LogPrint(0, "[ffmpeg_threads]Audio thread started");
    output_.InitializeThread();
    while (const Packet packet = packets_.Pop(stop)) {
        if (packet->stream_index != track_->index)
            OpenCodec(*std::ranges::find(tracks_, packet->stream_index, &Track::index));
        if (packet->size > 0)
            Decode(packet.get(), stop);
        else
            LogPrint(0, "[ffmpeg_audio]Packet size = 0");
    }
    Decode(nullptr, stop);
    Write(resampler_->Flush(), stop);
    output_.Drain(stop);
    if (stop.stop_requested())
        LogPrint(0, "[ffmpeg_threads]Audio thread interrupted");
    else
        hasEnded_ = true;
    output_.DeinitializeThread();
}

// If `packet` is null, gets the remaining samples from the decoder.
void AudioPlayback::Decode(const AVPacket *packet, std::stop_token stop) {
    if (!codec_ || avcodec_send_packet(codec_.get(), packet) < 0) return;
    while (!stop.stop_requested() && avcodec_receive_frame(codec_.get(), decoded_.get()) == 0) {
        if (decoded_->nb_samples <= 0) continue;
        const int64_t timestamp = decoded_->best_effort_timestamp;
        if (!std::exchange(hasClock_, true) && timestamp != AV_NOPTS_VALUE) Begin(track_->ToSeconds(timestamp));
        if (!isAlone_ && timestamp != AV_NOPTS_VALUE) SyncToTimestamp(track_->ToSeconds(timestamp), stop);
        timeline_.SyncToAudio(audioClock_);
        Write(resampler_->Convert(*decoded_), stop);
    }
}

// Called with the timestamp of the first packet. In Ogg files the packet may start up to a second too early, because
// seeking only finds pages.
void AudioPlayback::Begin(double timestamp) {
    const double lead = audioClock_ - timestamp;
    if (isExact_ && lead > 0 && lead < MediaInput::kMaxGap)
        leadBytes_ = size_t(std::lround(lead * Resampler::kRate)) * Resampler::kFrameBytes;
    else if (isAlone_ || lead > 0)
        audioClock_ = writtenTime_ = timestamp;
}

// Called with the timestamp of a packet of a video. If the sound starts after the images or has a gap, plays silence
// until the images have reached this time.
void AudioPlayback::SyncToTimestamp(double timestamp, std::stop_token stop) {
    static constexpr std::array<std::byte, 240 * Resampler::kFrameBytes> kSilence{}; // 5 ms
    const auto due = [&] { return writtenTime_ + timeline_.GetLead(audioClock_); };
    const double gap = timestamp - writtenTime_;
    if (!input_.IsPlausible(timestamp, due()) || (gap < 0 && gap > -kMinGap)) return;
    while (gap > kMinGap && due() < timestamp && !stop.stop_requested()) Write(kSilence, stop);
    audioClock_ += timestamp - writtenTime_;
    writtenTime_ = timestamp;
}

void AudioPlayback::Write(std::span<const std::byte> samples, std::stop_token stop) {
    const size_t lead = std::min(samples.size(), leadBytes_);
    leadBytes_ -= lead;
    samples = samples.subspan(lead);
    if (samples.empty() || stop.stop_requested()) return;
    const double seconds = double(samples.size()) / (Resampler::kRate * Resampler::kFrameBytes);
    writtenTime_ += seconds;
    if (skip_ >= seconds) {
        skip_ -= seconds;
        audioClock_ += seconds;
        return;
    }
    if (output_.WriteAudio(samples, stop)) return;
    // There is no output, so wait as long as these samples would take to play.
    std::unique_lock lock(pauseMutex_);
    resumed_.wait_for(lock, stop, std::chrono::duration<double>(seconds), [] { return false; });
    resumed_.wait(lock, stop, [this] { return !isPaused_; });
    audioClock_ += seconds;
}

} // namespace kivo::media
