#pragma once

#include <cmath>
#include <cstdint>
#include <span>

// A frame is one sample of each channel; frames follow each other.
namespace platform::sound {

struct Format {
    int rate = 0; // Hz
    int channels = 0;

    bool IsValid() const { return rate >= 1 && rate <= 384000 && channels >= 1 && channels <= 8; }
};

// Converts a value from the range -1 to 1. Values beyond it are clamped, and NaN becomes silence.
inline int16_t ToSample(float value) {
    const float scaled = value * 32768;
    if (std::abs(scaled) < 32767) return int16_t(scaled + std::copysign(0.5f, scaled));
    return scaled > 0 ? 32767 : scaled < 0 ? -32768 : 0;
}

// The mixer positions mono sounds, and passes stereo sounds through.
inline int MixedChannels(bool is3D) { return is3D ? 1 : 2; }

// Converts each frame of `in` to the number of channels that the mixer needs.
void ConvertChannels(std::span<const float> in, int channels, bool is3D, int16_t *out);

} // namespace platform::sound
