#pragma once

#include "engine/video/ffmpeg/MediaInput.h"
#include "engine/video/ffmpeg/PacketQueue.h"
#include "engine/video/ffmpeg/PictureConverter.h"
#include "engine/video/ffmpeg/Timeline.h"
#include "platform/Worker.h"

namespace kivo::media {

// The video thread: it decodes packets, drops the pictures that come too late, and hands the others to the timeline.
class VideoPlayback {
public:
    VideoPlayback(const MediaInput &input, Timeline &timeline)
        : input_(input), track_(*input.GetVideo()), timeline_(timeline) {}

    // These three are one thread's. A new decoder, while stopped; a failure leaves the old one.
    bool OpenCodec();
    // `time`: seconds, for a first picture that does not tell its own.
    void Start(PictureFormat format, double time);
    // Forgets all packets and pictures.
    void Stop();

    PacketQueue &GetPackets() { return packets_; }
    // The last picture has had its time on the screen.
    bool HasEnded() const { return hasEnded_; }

private:
    void Run(std::stop_token stop);
    void Decode(const AVPacket *packet, std::stop_token stop);
    double TakeTime(const AVFrame &frame);
    bool IsTooLate(double time);
    void Queue(const AVFrame &frame, double time);

    const MediaInput &input_;
    const Track &track_;
    Timeline &timeline_;
    PacketQueue packets_{200};
    std::atomic<bool> hasEnded_ = false;

    // The thread's own. Times are seconds of the stream.
    Codec codec_;
    PictureConverter converter_;
    PictureFormat format_{};
    Frame decoded_{av_frame_alloc()};
    Frame dropped_{av_frame_alloc()}; // the newest picture, if it was dropped: it may turn out to be the last
    double newestTime_ = 0, predictedTime_ = 0;
    std::optional<double> queuedTime_; // of the last one that was not dropped

    platform::Worker thread_;
};

} // namespace kivo::media
