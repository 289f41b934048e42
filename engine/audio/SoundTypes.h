#pragma once

#include <cstdint>
#include <string>

namespace kivo::audio {

// How a sound file is loaded and played; a bit set. Scripts and scene files hold these numbers.
enum SoundFlag : uint32_t {
    kSoundLooped = 1,
    kSoundStream = 2, // decoded while it plays; otherwise whole, when it is loaded
    kSound2D = 4,
    kSound3D = 8,
    kSoundHardware = 16, // accepted with a warning: everything is mixed in software
    kSoundSoftware = 32,
};

// The channel group that a sound plays in. Each has a volume of its own.
enum class GroupType : int32_t { Fx, Ui, Scene, Character };
inline constexpr int kGroupTypeCount = 4;

// Signed 16-bit samples in memory, the channels interleaved.
struct RawSoundInfo {
    uint32_t length = 0;    // bytes
    int32_t sampleRate = 0; // Hz
    int32_t channels = 0;
    std::string name; // samples of one name are kept once
};

// As the priority of IAudioEvent::Play: the one that the project gives the event.
inline constexpr int kOwnPriority = -1;

} // namespace kivo::audio
