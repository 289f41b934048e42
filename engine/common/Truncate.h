#pragma once

#include <limits>

namespace kivo::common {

// The whole part of a float. One that does not fit, and what is no number, gives the smallest number, as the
// processor's own conversion does.
template <class Whole>
constexpr Whole Truncate(float value) {
    constexpr Whole kSmallest = std::numeric_limits<Whole>::min();
    return value >= float(kSmallest) && value < -float(kSmallest) ? Whole(value) : kSmallest;
}

} // namespace kivo::common
