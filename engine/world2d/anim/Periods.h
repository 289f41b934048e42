#pragma once

#include <cmath>

namespace kivo::world2d {

// Takes periods off the time for as long as more than one is left, and answers how many: at once, however many they
// are. The period is above 0.
inline double TakePeriods(double &time, double period) {
    if (!(time > period)) return 0;
    const double rest = std::fmod(time, period), whole = time;
    time = rest == 0 ? period : rest;
    return std::round((whole - time) / period);
}

} // namespace kivo::world2d
