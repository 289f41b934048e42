#pragma once

#include <cmath>
#include <numbers>

namespace kivo::math3d {

inline constexpr float kPi = std::numbers::pi_v<float>, kTurn = 2 * kPi;
inline constexpr float kRadiansPerDegree = kPi / 180;

struct SineCosine {
    float sine, cosine;
};

// Calculated in double and then rounded, so that multiples of 90 degrees are as exact as a float allows.
inline SineCosine SinCos(float angle) { return {float(std::sin(double(angle))), float(std::cos(double(angle)))}; }

} // namespace kivo::math3d
