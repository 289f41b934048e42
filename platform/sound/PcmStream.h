#pragma once

#include "platform/sound/Samples.h"

#include <array>
#include <atomic>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <optional>

namespace platform::sound {

// Plays samples that the program pushes, such as the sound of a video. They are multiplied by the level and added to
// the mixer's result. They use no channel, and groups, reverb and suspension do not affect them. If the program has no
// mixer, the streams share an output device of their own. Only one thread at a time may open, write, reset and close;
// any thread may call the rest.
//
// The beginning of a stream is not faded in. After that, every change of level takes a block, and so does the end of a
// sound that is cut off.
class PcmStream {
public:
    static constexpr size_t kBufferBytes = 4096, kBufferCount = 4; // 85 ms
    static constexpr uint16_t kFullLevel = 0xFFFF;

    PcmStream() = default;
    ~PcmStream() { Close(); }

    // Samples must have 16 bits, and the mixer's rate and channels. `onBufferDone` runs on the audio thread, and must
    // not wait.
    bool Open(Format format, std::function<void()> onBufferDone);
    void Close();
    // A buffer is played once it is full. Waits while all buffers are full. False if the stream is not open.
    bool Write(std::span<const std::byte> bytes, std::stop_token stop);
    // Fills the last buffer with silence, and waits until all have been played.
    void Drain(std::stop_token stop);
    // Drops the samples that have not been played yet, and reports each full buffer as done. The next samples are a new
    // beginning.
    void Reset();
    // Call after Reset if the next samples are not the beginning of a sound. They are faded in then.
    void FadeIn();

    void SetPaused(bool isPaused) { isPaused_ = isPaused; }
    void SetLevel(uint16_t level) { level_ = level; }
    uint16_t GetLevel() const { return level_; }

    // For the mixer, which replaces the streams' own device until this is called with null. `startOutput` opens the
    // mixer's device if it is not open yet.
    static void SetMixer(std::function<void()> startOutput);
    static void MixAll(std::span<float> mixed);

private:
    static constexpr size_t kBufferSamples = kBufferBytes / sizeof(int16_t);

    void Mix(std::span<float> mixed);
    size_t Add(std::span<float> mixed, float from, float to);
    void FadeOut();

    std::function<void()> onBufferDone_;
    bool isOpen_ = false;
    std::atomic<bool> isPaused_ = false;
    std::atomic<uint16_t> level_ = kFullLevel;
    std::optional<float> lastGain_; // gain of the last sample that was mixed; protected by the list's lock

    std::mutex mutex_;
    std::condition_variable_any bufferDone_;
    std::array<int16_t, kBufferSamples * kBufferCount> ring_;
    size_t writtenBytes_ = 0, playedSamples_ = 0; // since the last reset
};

} // namespace platform::sound
