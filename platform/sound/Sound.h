#pragma once

#include "platform/sound/File.h"
#include "platform/sound/Mixer.h"
#include "platform/sound/Samples.h"

#include <memory>
#include <optional>

namespace platform::sound {

struct SoundMode {
    bool isLooped = false;
    bool is3D = false;
    // In seconds. Longer sounds are not kept in memory, but decoded while they play.
    float longestKept = INFINITY;
};

// A sound that any number of channels can play at once. It consists of samples in the mixer, or of a file that each
// channel streams for itself. Created by the System, and must be destroyed before it. It never changes, so any thread
// may use it.
struct Sound {
    // In bytes, for samples in the mixer: 23 minutes of stereo at its rate. Longer sounds must be streamed.
    static constexpr size_t kLargest = 256 << 20;

    uint32_t GetLength() const; // ms
    size_t GetMemorySize() const { return samples ? samples->GetSize() : 0; }

    SoundMode mode;
    int rate = 0;
    uint64_t frameCount = 0;
    std::optional<SampleBuffer> samples; // none for a stream
    FileSlice file;
};
using SoundPtr = std::shared_ptr<const Sound>;

Result LoadSound(const FileCallbacks &callbacks, const FileSlice &file, SoundMode mode, SoundPtr &sound);
// Copies signed 16-bit samples, which need not be aligned. The sound is 2D, and not a loop.
Result MakeSound(std::span<const std::byte> samples, Format format, SoundPtr &sound);

} // namespace platform::sound
