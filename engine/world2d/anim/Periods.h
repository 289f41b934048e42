#pragma once

#include <cmath>

namespace kivo::world2d {

// Subtracts periods while more than one is left, and returns their number. Takes no longer if there are many. The
// period must be above 0.
inline double TakePeriods(double &time, double period) {
    if (!(time > period)) return 0;
    const double rest = std::fmod(time, period), whole = time;
    time = rest == 0 ? period : rest;
    return std::round((whole - time) / period);
}

} // namespace kivo::world2d
