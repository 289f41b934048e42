#pragma once

#include "engine/video/ffmpeg/MediaInput.h"
#include "engine/video/ffmpeg/PacketQueue.h"
#include "engine/video/ffmpeg/PictureConverter.h"
#include "engine/video/ffmpeg/Timeline.h"
#include "platform/Worker.h"

namespace kivo::media {

// The video thread. Decodes packets, drops images that are too late, and passes all others to the timeline.
class VideoPlayback {
public:
    VideoPlayback(const MediaInput &input, Timeline &timeline)
        : input_(input), track_(*input.GetVideo()), timeline_(timeline) {}

    // Only one thread may call OpenCodec, Start, and Stop. OpenCodec creates a new decoder; call it only while stopped.
    // If it fails, the old decoder stays.
    bool OpenCodec();
    // `time` is in seconds, and is used if the first image has no timestamp.
    void Start(PictureFormat format, double time);
    // Discards all packets and images.
    void Stop();

    PacketQueue &GetPackets() { return packets_; }
    // Returns whether the last image has been shown for its full duration.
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

    // Only used by the video thread. Times are positions in the stream, in seconds.
    Codec codec_;
    PictureConverter converter_;
    PictureFormat format_{};
    Frame decoded_{av_frame_alloc()};
    Frame dropped_{av_frame_alloc()}; // last image, if it was dropped; shown after all if no other image follows
    double newestTime_ = 0, predictedTime_ = 0;
    std::optional<double> queuedTime_; // time of the last image that was not dropped

    platform::Worker thread_;
};

} // namespace kivo::media
