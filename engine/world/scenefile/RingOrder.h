#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <tuple>

namespace kivo::world {

// Returns a sort key for the chunks around a viewer, in the order in which they are requested: ring by ring, and in
// each ring the rows before the columns. The first element is the ring.
inline auto GetRingTurn(int64_t dx, int64_t dz) {
    const int64_t ring = std::max(std::abs(dx), std::abs(dz));
    const bool isRow = std::abs(dz) == ring;
    const int64_t along = isRow ? dx : dz, across = isRow ? dz : dx;
    return std::tuple(ring, !isRow, along < 0, along, across < 0);
}

} // namespace kivo::world
