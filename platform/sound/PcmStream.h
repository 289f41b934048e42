#pragma once

#include "platform/sound/Samples.h"

#include <array>
#include <atomic>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <optional>

namespace platform::sound {

// Samples that somebody pushes, such as a film's. They are added to the mixer's result as they are, times the level:
// they take no channel, and know of no group, reverb or suspension. In a program without a mixer the streams share a
// device of their own. One thread at a time opens, writes, resets and closes; the rest is for any.
//
// Its beginning is heard in full. From then on every change of level, and what is cut off, glides for a block.
class PcmStream {
public:
    static constexpr size_t kBufferBytes = 4096, kBufferCount = 4; // 85 ms
    static constexpr uint16_t kFullLevel = 0xFFFF;

    PcmStream() = default;
    ~PcmStream() { Close(); }

    // 16 bits, in the mixer's rate and channels only. `onBufferDone` runs on the audio thread, and must not wait.
    bool Open(Format format, std::function<void()> onBufferDone);
    void Close();
    // A buffer is played once it is full. Waits while all are; false when the stream is not open.
    bool Write(std::span<const std::byte> bytes, std::stop_token stop);
    // Fills the last buffer with silence, and waits until all have been played.
    void Drain(std::stop_token stop);
    // Drops what waits; each full buffer counts as done. What is written then is a new beginning.
    void Reset();
    // Instead, it goes on in mid-sound.
    void FadeIn();

    void SetPaused(bool isPaused) { isPaused_ = isPaused; }
    void SetLevel(uint16_t level) { level_ = level; }
    uint16_t GetLevel() const { return level_; }

    // For the mixer: it takes over from the streams' own device until this is called with nothing. `startOutput` has
    // the mixer's device opened, if it is not yet.
    static void SetMixer(std::function<void()> startOutput);
    static void MixAll(std::span<float> mixed);

private:
    static constexpr size_t kBufferSamples = kBufferBytes / sizeof(int16_t);

    void Mix(std::span<float> mixed);
    size_t Add(std::span<float> mixed, float from, float to);
    void FadeAway();

    std::function<void()> onBufferDone_;
    bool isOpen_ = false;
    std::atomic<bool> isPaused_ = false;
    std::atomic<uint16_t> level_ = kFullLevel;
    std::optional<float> heardGain_; // of the newest sample that was mixed; under the list's lock

    std::mutex mutex_;
    std::condition_variable_any bufferDone_;
    std::array<int16_t, kBufferSamples * kBufferCount> ring_;
    size_t writtenBytes_ = 0, playedSamples_ = 0; // since the last reset
};

} // namespace platform::sound
