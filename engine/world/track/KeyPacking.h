#pragma once

#include "engine/math3d/Forward.h"
#include "engine/world/mesh/HalfFloat.h"

#include <cstdint>

// The short forms in which files keep rotations and scales.

namespace kivo::world {

// Which of them a file uses.
struct PackFlag {
    static constexpr uint32_t kHalfRotations = 2;
    static constexpr uint32_t kHalfScales = 4;
    static constexpr uint32_t kPackedQuaternions = 8; // goes before kHalfRotations; not for Euler angles
};

// The way back from HalfToFloat. The bits that do not fit are cut off, not rounded.
uint16_t FloatToHalf(float value);

// A unit quaternion by its three smallest components. Bits 30 and 31 tell which of x, y, z and w is left out, which is
// never negative; the three that follow it, round the end, stand in bits 20 to 29, 10 to 19 and 0 to 9.
uint32_t PackQuaternion(const math3d::Quaternion &q);
math3d::Quaternion UnpackQuaternion(uint32_t packed);

} // namespace kivo::world
