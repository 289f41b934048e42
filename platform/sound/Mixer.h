#pragma once

#include "platform/sound/Space.h"

#include <AL/alc.h>

#include <atomic>
#include <cstdint>
#include <mutex>
#include <span>
#include <vector>

namespace platform::sound {

// Mixes sounds with OpenAL Soft. There is no OpenAL device: Render mixes on request. The OpenAL context belongs to the
// whole process, so there is only one mixer at a time. It must outlive all buffers and sources.
class Mixer {
public:
    static constexpr int kRate = 48000, kChannels = 2;
    static constexpr int kBlockFrames = 512; // mixed at once

    Mixer() = default;
    ~Mixer();
    Mixer(const Mixer &) = delete;
    Mixer &operator=(const Mixer &) = delete;

    // False if there is another mixer.
    bool Open();
    // Allocates 8 MB, which takes as long as a few frames. Before this, the mixer renders silence.
    bool Start(int sourceCount);
    void SetListener(const Listener &listener);
    void SetSpace(const SpaceSettings &settings);
    // While this object exists, nothing is mixed, so that all changes to sources take effect at the same sample. The
    // audio thread has to wait, so make only a few calls. Do not read files, and do not fill or free samples.
    struct Held {
        std::unique_lock<std::mutex> samples, mixing; // in that order
    };
    Held Hold();
    // Sources that the mixer pauses after the next block, even if other threads are busy then. Use only while the mixer
    // is held.
    std::vector<uint32_t> &GetPausing() { return pausing_; }
    // Frames since the start. Call while the mixer is held.
    uint64_t GetMixedFrames() const { return mixedFrames_; }
    // Whether it has been silent for so long that there is no reverberation left, either.
    bool IsQuiet() const { return quietFrames_ >= kRate; }
    // For the audio thread. Hot path.
    void Render(std::span<int16_t> samples);

private:
    void MixSources(std::span<float> mixed);
    void Limit(std::span<float> mixed);
    void ApplyListener() const;
    void ApplySpace() const;

    std::mutex settingsMutex_; // protects the next two, which are stored until the mixer starts
    Listener listener_;
    SpaceSettings space_;
    ALCdevice *device_ = nullptr;
    ALCcontext *context_ = nullptr;
    std::atomic<bool> isStarted_ = false;
    std::mutex mixing_;
    std::vector<uint32_t> pausing_;
    uint64_t mixedFrames_ = 0;
    std::atomic<int> quietFrames_ = kRate; // counts up to kRate
    float excess_ = 0;                     // by how much recent samples exceed full scale; for the audio thread
};

// The mixer's samples of a sound, or of a part of a stream. If they are filled in before the mixer has started, GetId
// passes them on later.
class SampleBuffer {
public:
    SampleBuffer() = default;
    ~SampleBuffer();
    SampleBuffer(const SampleBuffer &) = delete;
    SampleBuffer &operator=(const SampleBuffer &) = delete;

    // Call only while no source uses the buffer.
    void Fill(std::span<const int16_t> samples, int channels, int rate);
    // Also works while a source plays the buffer, if the mixer is held.
    void Silence();
    uint32_t GetId() const;                  // once the mixer has started; one thread at a time
    size_t GetSize() const { return size_; } // bytes
    static size_t GetTotalSize();            // of all existing buffers

private:
    int GetFormat() const;
    void HandOver(std::span<const int16_t> samples) const;

    mutable uint32_t id_ = 0;
    mutable std::vector<int16_t> waiting_;
    size_t size_ = 0;
    int channels_ = 0, rate_ = 0;
};

// Converts to OpenAL's coordinates, which are right-handed.
inline Vector ToMixer(const Vector &v) {
    auto tame = [](float value) { return std::isnan(value) ? 0 : Bound(value, -kFarthest, kFarthest); };
    return {tame(v.x), tame(v.y), -tame(v.z)};
}

} // namespace platform::sound
