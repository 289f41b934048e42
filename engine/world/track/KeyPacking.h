#pragma once

#include "engine/math3d/Forward.h"
#include "engine/world/mesh/HalfFloat.h"

#include <cstdint>

// Compact formats of rotations and scales in files.

namespace kivo::world {

// Which of these formats a file uses.
struct PackFlag {
    static constexpr uint32_t kHalfRotations = 2;
    static constexpr uint32_t kHalfScales = 4;
    static constexpr uint32_t kPackedQuaternions = 8; // overrides kHalfRotations; not for Euler angles
};

// The opposite of HalfToFloat. Truncates instead of rounding.
uint16_t FloatToHalf(float value);

// Packs a unit quaternion into its three smallest components. Bits 30 and 31 are the index (x, y, z, w) of the largest
// one, which is left out and never negative. The three that follow it in cyclic order are in bits 20 to 29, 10 to 19
// and 0 to 9.
uint32_t PackQuaternion(const math3d::Quaternion &q);
math3d::Quaternion UnpackQuaternion(uint32_t packed);

} // namespace kivo::world
