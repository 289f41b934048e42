#include "engine/video/ffmpeg/VideoPlayback.h"

#include "engine/video/VideoLog.h"

#include <utility>

namespace kivo::media {

namespace {

// In pixels. Larger videos use two threads, which take some milliseconds more to open.
constexpr int kMaxPixelsForOneThread = 1280 * 720;

// The following values are in seconds.
constexpr double kMaxLateness = 1; // if an image is later than this, the timeline is moved back
constexpr double kMaxFreeze = 0.2; // show at least one image in this time, even if all are too late

int CountThreads(const AVCodecParameters &parameters) {
    return int64_t(parameters.width) * parameters.height > kMaxPixelsForOneThread ? 2 : 1;
}

// FFmpeg 6 has renamed this member.
template <class Frame>
int64_t DurationOf(const Frame &frame) {
    if constexpr (requires { frame.duration; })
        return frame.duration;
    else
        return frame.pkt_duration;
}

} // namespace

bool VideoPlayback::OpenCodec() {
    LogPrint(0, "[ffmpeg_opening]Video steam number: %d", track_.index);
    const AVCodecParameters &parameters = *track_.parameters;
    const AVCodec *kind = avcodec_find_decoder(parameters.codec_id);
    Codec codec(avcodec_alloc_context3(nullptr));
    if (!kind || std::max(parameters.width, parameters.height) > kMaxPictureSide ||
        avcodec_parameters_to_context(codec.get(), &parameters) < 0)
        return false;
    codec->pkt_timebase = track_.timeBase;
    codec->thread_count = CountThreads(parameters);
    codec->flags2 |= AV_CODEC_FLAG2_FAST;
    if (avcodec_open2(codec.get(), kind, nullptr) < 0 || codec->width <= 0 || codec->height <= 0) return false;
    codec_ = std::move(codec);
    return true;
}

void VideoPlayback::Start(PictureFormat format, double time) {
    format_ = format;
    newestTime_ = predictedTime_ = time;
    thread_.Start([this](std::stop_token stop) { Run(stop); });
}

void VideoPlayback::Stop() {
    thread_ = {};
    packets_.Clear();
    timeline_.Clear();
    avcodec_flush_buffers(codec_.get());
    av_frame_unref(dropped_.get());
    queuedTime_.reset();
    hasEnded_ = false;
}

void VideoPlayback::Run(std::stop_token stop) {
    LogPrint(0, "[ffmpeg_threads]Video thread started");
    while (const Packet packet = packets_.Pop(stop))
        if (packet->size > 0) Decode(packet.get(), stop); // an empty packet would end the decoder
    Decode(nullptr, stop);
    if (dropped_->buf[0] && timeline_.WaitForRoom(INFINITY, stop)) Queue(*dropped_, newestTime_);
    hasEnded_ = timeline_.WaitForEnd(predictedTime_, stop);
}

// If `packet` is null, gets the remaining images from the decoder.
void VideoPlayback::Decode(const AVPacket *packet, std::stop_token stop) {
    if (stop.stop_requested() || (avcodec_send_packet(codec_.get(), packet) < 0 && packet)) return;
    while (!stop.stop_requested() && avcodec_receive_frame(codec_.get(), decoded_.get()) == 0) {
        const double time = TakeTime(*decoded_);
        av_frame_unref(dropped_.get());
        if (!IsTooLate(time) && timeline_.WaitForRoom(time, stop)) {
            Queue(*decoded_, time);
        } else {
            av_frame_move_ref(dropped_.get(), decoded_.get());
            timeline_.CountDropped();
        }
    }
}

double VideoPlayback::TakeTime(const AVFrame &frame) {
    double time = predictedTime_;
    if (frame.best_effort_timestamp != AV_NOPTS_VALUE) {
        const double timestamp = track_.ToSeconds(frame.best_effort_timestamp);
        if (input_.IsPlausible(timestamp, time) || !queuedTime_) time = timestamp;
    }
    const int64_t duration = DurationOf(frame);
    const double length =
        duration > 0 ? track_.ToSeconds(duration) : track_.pictureSeconds * (1 + frame.repeat_pict * 0.5);
    predictedTime_ = time + std::min(length, MediaInput::kMaxGap);
    return newestTime_ = time;
}

bool VideoPlayback::IsTooLate(double time) {
    if (!queuedTime_) return false;
    const double lateness = timeline_.GetTime() - time;
    if (lateness > kMaxLateness) timeline_.Delay(lateness);
    if (lateness <= 0 || time - *queuedTime_ >= kMaxFreeze) return false;
    LogPrint(0, "[ffmpeg_sync]Hard skip frame");
    return true;
}

void VideoPlayback::Queue(const AVFrame &frame, double time) {
    std::optional<FrameRecord> record = converter_.Convert(frame, format_, track_);
    if (!record) return;
    if (!std::exchange(queuedTime_, time)) timeline_.Start(time); // show the first image immediately
    timeline_.Push({std::move(*record), time, track_.ToTimestamp(time)});
}

} // namespace kivo::media
