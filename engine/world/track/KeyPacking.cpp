/*
 * Converts floats to half floats and packs unit quaternions into 32 bits. The two quaternion
 * functions mirror each other: both step through the components cyclically from the largest and
 * share the same scale, so a change to one must be made to the other.
 */
#include "engine/world/track/KeyPacking.h"

#include "engine/common/Truncate.h"
#include "engine/math3d/Quaternion.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace kivo::world {

namespace {

constexpr uint32_t kHalfSign = 0x8000, kHalfInfinity = 0x7C00;
constexpr int kMantissaShift = 23 - 10;

// Only the largest component can be further from 0.
constexpr float kReach = 0.70710678f;
constexpr uint32_t kTenBits = 1023;
// The range from -kReach to kReach is 2 * kReach wide, and 2 * kReach * kReach is 1, so it spans
// 1023 steps.
constexpr float kStepsPerUnit = kTenBits * kReach;

} // namespace

uint16_t FloatToHalf(float value) {
    const uint32_t bits = std::bit_cast<uint32_t>(value);
    const uint32_t sign = bits >> 16 & kHalfSign, mantissa = bits & 0x7FFFFF;
    const int exponent = int(bits >> 23 & 0xFF) - 127;
    if (exponent < -24) return uint16_t(sign);
    // Subnormal halves have no implied leading 1, so it is added as a real bit. For 2^-15,
    // 0x800000 >> 14 is 512, and 512 * 2^-24 is 2^-15.
    if (exponent < -14) return uint16_t(sign | (mantissa | 0x800000) >> (-exponent - 1));
    if (exponent <= 15) return uint16_t(sign | uint32_t(exponent + 15) << 10 | mantissa >> kMantissaShift);
    return uint16_t(sign | kHalfInfinity | (exponent == 128 ? mantissa >> kMantissaShift : 0));
}

uint32_t PackQuaternion(const math3d::Quaternion &q) {
    const float components[4] = {q.x, q.y, q.z, q.w};
    uint32_t largest = 1; // if several are equal, the first of y, z, w, x is left out
    for (uint32_t other : {2, 3, 0})
        if (std::abs(components[other]) > std::abs(components[largest])) largest = other;
    // q and -q are the same rotation, so the signs can be flipped to make the largest component
    // positive.
    const float sign = components[largest] < 0 ? -1.f : 1.f;
    uint32_t packed = largest;
    for (uint32_t i = 1; i < 4; ++i) {
        const float steps = (sign * components[(largest + i) % 4] + kReach) * kStepsPerUnit + 0.5f;
        packed = packed << 10 | (uint32_t(common::Truncate<int32_t>(steps)) & kTenBits);
    }
    return packed;
}

math3d::Quaternion UnpackQuaternion(uint32_t packed) {
    const uint32_t largest = packed >> 30;
    float components[4], squares = 0;
    for (uint32_t i = 1; i < 4; ++i) {
        const float component = float(packed >> (30 - 10 * i) & kTenBits) / kStepsPerUnit - kReach;
        components[(largest + i) % 4] = component;
        squares += component * component;
    }
    // Rounding can push the squares slightly above 1, and the root of a negative number would be
    // NaN.
    components[largest] = std::sqrt(std::max(1 - squares, 0.f));
    return {components[0], components[1], components[2], components[3]};
}

} // namespace kivo::world
