#pragma once

#include "engine/video/ffmpeg/MediaInput.h"
#include "engine/video/ffmpeg/PacketQueue.h"
#include "engine/video/ffmpeg/Resampler.h"
#include "engine/video/ffmpeg/Timeline.h"
#include "platform/Worker.h"

#include <atomic>

namespace kivo::media {

// The audio thread: it decodes packets into the output, whose room paces it, and draws the timeline after the sound.
class AudioPlayback final : private IAudioPlayerCallback {
public:
    AudioPlayback(const MediaInput &input, IAudioPlayer &output, Timeline &timeline)
        : input_(input), output_(output), timeline_(timeline) {}
    ~AudioPlayback();

    // These three are one thread's. The first track's decoder, and the output.
    bool Open(bool needsDevice);
    // `time`: seconds. In mid-sound it fades in, and begins right there if it is alone; else with the first packet, and
    // the time is for one that does not tell its own, or is not due yet.
    void Start(double time, bool isMidway);
    // Forgets all packets and samples.
    void Stop();

    // Those of another track change the decoder.
    PacketQueue &GetPackets() { return packets_; }
    void SetPaused(bool isPaused);
    void SkipAhead(double seconds) { skip_ += seconds; }
    double GetTime() const { return audioClock_; } // seconds of the stream that have been heard
    bool HasEnded() const { return hasEnded_; }

private:
    void AppendPlayedTime(double seconds) override { audioClock_ += seconds; }
    bool OpenCodec(const Track &track);
    void Run(std::stop_token stop);
    void Decode(const AVPacket *packet, std::stop_token stop);
    void Begin(double told);
    void KeepTo(double told, std::stop_token stop);
    void Write(std::span<const std::byte> samples, std::stop_token stop);

    const MediaInput &input_;
    const std::vector<Track> &tracks_ = input_.GetAudioTracks();
    IAudioPlayer &output_;
    Timeline &timeline_;
    const bool isAlone_ = !input_.GetVideo(); // there are no pictures, which would need a key frame
    PacketQueue packets_{100};
    std::atomic<double> audioClock_ = 0;
    std::atomic<double> skip_ = 0; // seconds that are still to be left out
    std::atomic<bool> hasEnded_ = false;

    std::mutex pauseMutex_;
    std::condition_variable_any resumed_;
    bool isPaused_ = false;

    // The thread's own.
    const Track *track_ = nullptr;
    Codec codec_; // null for a track that has none
    Frame decoded_{av_frame_alloc()};
    std::optional<Resampler> resampler_;
    bool hasClock_ = false, isExact_ = false;
    double writtenTime_ = 0; // of the next sample
    size_t leadBytes_ = 0;   // what comes before the time that was asked for, and is left out

    platform::Worker thread_;
};

} // namespace kivo::media
