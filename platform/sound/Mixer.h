#pragma once

#include "platform/sound/Space.h"

#include <AL/alc.h>

#include <atomic>
#include <cstdint>
#include <mutex>
#include <span>
#include <vector>

namespace platform::sound {

// OpenAL Soft without a device of its own: it mixes when it is asked to. Its context is the process's, so there is one
// mixer at a time, which outlives all buffers and sources.
class Mixer {
public:
    static constexpr int kRate = 48000, kChannels = 2;
    static constexpr int kBlockFrames = 512; // mixed in one go

    Mixer() = default;
    ~Mixer();
    Mixer(const Mixer &) = delete;
    Mixer &operator=(const Mixer &) = delete;

    // False while there is another.
    bool Open();
    // It takes 8 MB from here on, which costs some frames' time; before, it gives silence.
    bool Start(int sourceCount);
    void SetListener(const Listener &listener);
    void SetSpace(const SpaceSettings &settings);
    // While somebody has this nothing is mixed, so that all he does to the sources is heard from one sample on. The
    // audio thread waits for him: it is for a few calls, for no file, and not to fill or free samples.
    struct Held {
        std::unique_lock<std::mutex> samples, mixing; // in that order
    };
    Held Hold();
    // The sources that pause once the next block has been mixed, whatever keeps others busy then. For whoever holds it.
    std::vector<uint32_t> &GetPausing() { return pausing_; }
    // Since the start. Ask while it is held.
    uint64_t GetMixedFrames() const { return mixedFrames_; }
    // Nothing has been heard for so long that no reverb holds anything either.
    bool IsQuiet() const { return quietFrames_ >= kRate; }
    // Hot; for the audio thread.
    void Render(std::span<int16_t> samples);

private:
    void MixSources(std::span<float> mixed);
    void Limit(std::span<float> mixed);
    void ApplyListener() const;
    void ApplySpace() const;

    std::mutex settingsMutex_; // of these two, until the mixer has them
    Listener listener_;
    SpaceSettings space_;
    ALCdevice *device_ = nullptr;
    ALCcontext *context_ = nullptr;
    std::atomic<bool> isStarted_ = false;
    std::mutex mixing_;
    std::vector<uint32_t> pausing_;
    uint64_t mixedFrames_ = 0;
    std::atomic<int> quietFrames_ = kRate; // up to there
    float excess_ = 0;                     // over full scale, of late; the audio thread's
};

// The mixer's samples of one sound, or of one stretch of a stream. What is filled before the mixer has started is
// handed to it when somebody asks for the id.
class SampleBuffer {
public:
    SampleBuffer() = default;
    ~SampleBuffer();
    SampleBuffer(const SampleBuffer &) = delete;
    SampleBuffer &operator=(const SampleBuffer &) = delete;

    // While no source holds it.
    void Fill(std::span<const int16_t> samples, int channels, int rate);
    // Also while a source plays it, if the mixer is held.
    void Silence();
    uint32_t GetId() const;                  // once the mixer has started; one thread at a time
    size_t GetSize() const { return size_; } // bytes
    static size_t GetTotalSize();            // of all that live

private:
    int GetFormat() const;
    void HandOver(std::span<const int16_t> samples) const;

    mutable uint32_t id_ = 0;
    mutable std::vector<int16_t> waiting_;
    size_t size_ = 0;
    int channels_ = 0, rate_ = 0;
};

// OpenAL is right-handed.
inline Vector ToMixer(const Vector &v) {
    auto tame = [](float value) { return std::isnan(value) ? 0 : Bound(value, -kFarthest, kFarthest); };
    return {tame(v.x), tame(v.y), -tame(v.z)};
}

} // namespace platform::sound
