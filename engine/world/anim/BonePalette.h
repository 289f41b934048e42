#pragma once

#include "engine/math3d/Matrix.h"
#include "engine/world/track/TransInfo.h"

#include <array>
#include <span>

namespace kivo::world {

// A bone as the vertex shader takes it: its turn as a quaternion, where it has its origin, and its scale.
using PaletteBone = std::array<float, 8>;

struct PaletteSlot {
    uint8_t slot, bone;
};

// False when the matrix does more than turn, move and scale evenly.
bool ToPaletteBone(const math3d::Matrix &matrix, PaletteBone &out);

// Places all bones of a pose under their parents, which come before them in the order. False when one of them scales
// unevenly or has Euler angles; then the places mean nothing. Hot.
bool PlaceBones(std::span<const TransInfo> pose, std::span<const uint8_t> order, std::span<const uint8_t> parents,
                std::span<PaletteBone> out);

// Both write those slots of the palette for a skeleton in that pose. From matrices, a scale that differs from axis to
// axis is lost. Hot.
void FillPalette(std::span<PaletteBone> palette, std::span<const PaletteSlot> slots,
                 std::span<const PaletteBone> inverseBinds, std::span<const PaletteBone> pose);
void FillPalette(std::span<PaletteBone> palette, std::span<const PaletteSlot> slots,
                 std::span<const math3d::Matrix> inverseBinds, std::span<const math3d::Matrix> pose);

} // namespace kivo::world
