#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <span>

namespace kivo::audio {

// Multiplies the samples by `gain`, truncates the results, and clips them. Does nothing if `gain` is almost 1.
inline void ApplyGain(std::span<int16_t> samples, float gain) {
    if (std::abs(gain - 1) <= 0.0001f) return;
    for (int16_t &sample : samples) {
        const float scaled = sample * gain;
        sample = std::isnan(scaled) ? 0 : int16_t(std::clamp(scaled, -32767.0f, 32767.0f));
    }
}

} // namespace kivo::audio
