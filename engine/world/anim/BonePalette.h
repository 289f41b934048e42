#pragma once

#include "engine/math3d/Matrix.h"

#include <array>
#include <span>

namespace kivo::world {

// A bone as the vertex shader takes it: its turn as a quaternion, where it has its origin, and its scale.
using PaletteBone = std::array<float, 8>;

struct PaletteSlot {
    uint8_t slot, bone;
};

// Writes those slots of the palette for a skeleton in that pose. A scale that differs from axis to axis is lost. Hot.
void FillPalette(std::span<PaletteBone> palette, std::span<const PaletteSlot> slots,
                 std::span<const math3d::Matrix> inverseBinds, std::span<const math3d::Matrix> pose);

} // namespace kivo::world
