#pragma once

#include <cmath>

namespace kivo::common {

// Seconds, or a multiple of them, for a shader. A float counts days of them in jerks, so they begin anew after 7100:
// that is a whole number and, to a thousandth, 1130 turns, and neither a fraction nor a sine of them jumps.
inline float ToShaderTime(double seconds) { return float(std::fmod(seconds, 7100)); }

} // namespace kivo::common
