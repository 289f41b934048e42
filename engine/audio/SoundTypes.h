#pragma once

#include <cstdint>
#include <string>

namespace kivo::audio {

// How a sound file is loaded and played. Flags can be combined. These values are stored in scripts and scene files.
enum SoundFlag : uint32_t {
    kSoundLooped = 1,
    kSoundStream = 2, // decoded during playback; otherwise decoded completely when it is loaded
    kSound2D = 4,
    kSound3D = 8,
    kSoundHardware = 16, // logs a warning and has no other effect, because all sounds are mixed in software
    kSoundSoftware = 32,
};

// The channel group of a sound. Each group has its own volume.
enum class GroupType : int32_t { Fx, Ui, Scene, Character };
inline constexpr int kGroupTypeCount = 4;

// Samples in memory: signed 16-bit, with interleaved channels.
struct RawSoundInfo {
    uint32_t length = 0;    // in bytes
    int32_t sampleRate = 0; // in Hz
    int32_t channels = 0;
    std::string name; // samples with the same name are stored only once
};

// As a priority for IAudioEvent::Play: use the event's priority from the project.
inline constexpr int kOwnPriority = -1;

} // namespace kivo::audio
