#pragma once

#include <cmath>

namespace kivo::common {

// Converts seconds, or a multiple of them, for a shader. After some days, a float would only change in visible steps.
// So the time restarts at 7100, which is both an integer and nearly 1130 full circles (1130 * 2 pi). Neither fract()
// nor sin() jumps there.
inline float ToShaderTime(double seconds) { return float(std::fmod(seconds, 7100)); }

} // namespace kivo::common
