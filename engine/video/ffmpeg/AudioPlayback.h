#pragma once

#include "engine/video/ffmpeg/MediaInput.h"
#include "engine/video/ffmpeg/PacketQueue.h"
#include "engine/video/ffmpeg/Resampler.h"
#include "engine/video/ffmpeg/Timeline.h"
#include "platform/Worker.h"

#include <atomic>

namespace kivo::media {

// The audio thread of a video. Decodes packets and writes them to the output, whose free space sets the pace.
// Synchronizes the timeline with the sound.
class AudioPlayback final : private IAudioPlayerCallback {
public:
    AudioPlayback(const MediaInput &input, IAudioPlayer &output, Timeline &timeline)
        : input_(input), output_(output), timeline_(timeline) {}
    ~AudioPlayback();

    // Only one thread may call Open, Start, and Stop. Opens the output, and a decoder for the first track.
    bool Open(bool needsDevice);
    // `time` is in seconds. If `isMidway` is true, the sound fades in, and without video it starts exactly at `time`.
    // Otherwise it starts with the first packet, and `time` is only used if the packet has no timestamp, or a later
    // one.
    void Start(double time, bool isMidway);
    // Discards all packets and samples.
    void Stop();

    // A packet of another track switches the decoder to that track.
    PacketQueue &GetPackets() { return packets_; }
    void SetPaused(bool isPaused);
    void SkipAhead(double seconds) { skip_ += seconds; }
    double GetTime() const { return audioClock_; } // seconds of the stream that have been played
    bool HasEnded() const { return hasEnded_; }

private:
    void AppendPlayedTime(double seconds) override { audioClock_ += seconds; }
    bool OpenCodec(const Track &track);
    void Run(std::stop_token stop);
    void Decode(const AVPacket *packet, std::stop_token stop);
    void Begin(double timestamp);
    void SyncToTimestamp(double timestamp, std::stop_token stop);
    void Write(std::span<const std::byte> samples, std::stop_token stop);

    const MediaInput &input_;
    const std::vector<Track> &tracks_ = input_.GetAudioTracks();
    IAudioPlayer &output_;
    Timeline &timeline_;
    const bool isAlone_ = !input_.GetVideo(); // no video, so the sound need not start at a key frame
    PacketQueue packets_{100};
    std::atomic<double> audioClock_ = 0;
    std::atomic<double> skip_ = 0; // seconds that still have to be skipped
    std::atomic<bool> hasEnded_ = false;

    std::mutex pauseMutex_;
    std::condition_variable_any resumed_;
    bool isPaused_ = false;

    // Only used by the audio thread.
    const Track *track_ = nullptr;
    Codec codec_; // null if the track has no decoder
    Frame decoded_{av_frame_alloc()};
    std::optional<Resampler> resampler_;
    bool hasClock_ = false, isExact_ = false;
    double writtenTime_ = 0; // time of the next sample, in seconds
    size_t leadBytes_ = 0;   // samples before the requested time, which are skipped

    platform::Worker thread_;
};

} // namespace kivo::media
