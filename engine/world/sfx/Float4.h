#pragma once

#include "engine/math3d/Matrix.h"

#include <cstdint>
#include <emmintrin.h>

// Four-lane SIMD helpers for the particle loops (hot path).

namespace kivo::world {

// A vector type of the compiler: its operators compile to SIMD instructions. Points and directions use the first three
// lanes.
using Float4 = math3d::detail::Float4;

inline Float4 Load4(const float *values) { return *reinterpret_cast<const Float4 *>(values); }
inline void Store4(void *out, Float4 values) { *static_cast<Float4 *>(out) = values; }
inline Float4 ToFloat4(const math3d::Vector3 &v) { return Float4{v.x, v.y, v.z, 0}; }
inline math3d::Vector3 ToVector3(Float4 v) { return {v[0], v[1], v[2]}; }

inline Float4 Min(Float4 a, Float4 b) { return _mm_min_ps(a, b); }
inline Float4 Max(Float4 a, Float4 b) { return _mm_max_ps(a, b); }
// True if a comparison holds in any lane.
inline bool IsAny(auto holds) { return _mm_movemask_ps(__m128(holds)) != 0; }

// Sine of an angle in turns. The error stays below 0.00001 for the first few turns.
inline Float4 SineOfTurns(Float4 turns) {
    const Float4 quarter = {0.25f, 0.25f, 0.25f, 0.25f};
    turns -= Float4(_mm_cvtepi32_ps(_mm_cvtps_epi32(turns)));
    // Mirror into the rising part of the wave, -0.25 to 0.25. The last Min() catches angles too large for an integer.
    turns = Min(turns, 0.5f - turns);
    turns = Min(Max(turns, -0.5f - turns), quarter);
    const Float4 square = turns * turns;
    return turns * (6.2831640f + square * (-41.337142f + square * (81.340769f + square * -70.993433f)));
}

// One lane per byte, lowest byte first. PackBytes drops fractions and clamps to 0..255.
inline Float4 UnpackBytes(uint32_t bytes) {
    return Float4{float(bytes & 255), float(bytes >> 8 & 255), float(bytes >> 16 & 255), float(bytes >> 24)};
}
inline uint32_t PackBytes(Float4 lanes) {
    const __m128i words = _mm_cvttps_epi32(lanes), halves = _mm_packs_epi32(words, words);
    return uint32_t(_mm_cvtsi128_si32(_mm_packus_epi16(halves, halves)));
}

// Packs four vectors at once.
inline Float4 PackBytes(Float4 a, Float4 b, Float4 c, Float4 d) {
    const __m128i low = _mm_packs_epi32(_mm_cvttps_epi32(a), _mm_cvttps_epi32(b)),
                  high = _mm_packs_epi32(_mm_cvttps_epi32(c), _mm_cvttps_epi32(d));
    return Float4(_mm_packus_epi16(low, high));
}

} // namespace kivo::world
