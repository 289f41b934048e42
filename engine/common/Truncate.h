#pragma once

#include <cstdint>
#include <limits>

// Converts floating-point numbers to integers, for any input.

namespace kivo::common {

// If the value does not fit, or is NaN, returns the smallest integer, like the CPU's own conversion.
template <class Whole>
constexpr Whole Truncate(float value) {
    constexpr Whole kSmallest = std::numeric_limits<Whole>::min();
    return value >= float(kSmallest) && value < -float(kSmallest) ? Whole(value) : kSmallest;
}

// Clamps the value to the bounds. Returns 0 for NaN.
constexpr int32_t TruncateWithin(double value, int32_t low = INT32_MIN, int32_t high = INT32_MAX) {
    return value != value ? 0 : value < low ? low : value > high ? high : int32_t(value);
}

} // namespace kivo::common
