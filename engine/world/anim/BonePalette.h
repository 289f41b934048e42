#pragma once

#include "engine/math3d/Matrix.h"
#include "engine/world/track/TransInfo.h"

#include <array>
#include <span>

namespace kivo::world {

// A bone in the format of the vertex shader: the rotation as a quaternion, the origin, and the scale.
using PaletteBone = std::array<float, 8>;

struct PaletteSlot {
    uint8_t slot, bone;
};

// Returns false if the matrix contains anything but a rotation, a translation, and a uniform scale.
bool ToPaletteBone(const math3d::Matrix &matrix, PaletteBone &out);

// Computes the transforms of all bones in the model's space. Parents must come before their children in `order`. If a
// bone has a non-uniform scale or Euler angles, returns false, and the results are not valid. Hot path.
bool PlaceBones(std::span<const TransInfo> pose, std::span<const uint8_t> order, std::span<const uint8_t> parents,
                std::span<PaletteBone> out);

// Both write these slots of the palette for a skeleton in this pose. The version for matrices ignores non-uniform
// scales. Hot path.
void FillPalette(std::span<PaletteBone> palette, std::span<const PaletteSlot> slots,
                 std::span<const PaletteBone> inverseBinds, std::span<const PaletteBone> pose);
void FillPalette(std::span<PaletteBone> palette, std::span<const PaletteSlot> slots,
                 std::span<const math3d::Matrix> inverseBinds, std::span<const math3d::Matrix> pose);

} // namespace kivo::world
