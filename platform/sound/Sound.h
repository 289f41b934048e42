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
    // Seconds that are kept in memory. What is longer is decoded while it plays.
    float longestKept = INFINITY;
};

// What channels play, any number at once: samples in the mixer, or a file that each of them streams for itself. Made by
// the System, and gone before it. It never changes, so any thread may use it.
struct Sound {
    // Of samples in the mixer; 23 minutes of stereo at its rate. What is longer must be streamed.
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
// Copies signed 16-bit samples, which may lie at any address. 2D, and no loop.
Result MakeSound(std::span<const std::byte> samples, Format format, SoundPtr &sound);

} // namespace platform::sound
