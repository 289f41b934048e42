#pragma once

#include <cstdint>
#include <limits>

// The whole part of a number that may be anything.

namespace kivo::common {

// One that does not fit, and what is no number, gives the smallest number, as the processor's own conversion does.
template <class Whole>
constexpr Whole Truncate(float value) {
    constexpr Whole kSmallest = std::numeric_limits<Whole>::min();
    return value >= float(kSmallest) && value < -float(kSmallest) ? Whole(value) : kSmallest;
}

// Cut to the bounds. What is no number gives 0.
constexpr int32_t TruncateWithin(double value, int32_t low = INT32_MIN, int32_t high = INT32_MAX) {
    return value != value ? 0 : value < low ? low : value > high ? high : int32_t(value);
}

} // namespace kivo::common
