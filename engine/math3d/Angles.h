#pragma once

#include <cmath>

namespace kivo::math3d {

struct SineCosine {
    float sine, cosine;
};

// Taken in double and rounded, so that quarter turns come out as exactly as a float can tell them.
inline SineCosine SinCos(float angle) { return {float(std::sin(double(angle))), float(std::cos(double(angle)))}; }

} // namespace kivo::math3d
