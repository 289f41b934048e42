#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <tuple>

namespace kivo::world {

// Sorts the chunks around a viewer's by the order in which they are asked for: ring by ring, in each the rows before
// the columns. Its first part is the ring.
inline auto GetRingTurn(int64_t dx, int64_t dz) {
    const int64_t ring = std::max(std::abs(dx), std::abs(dz));
    const bool isRow = std::abs(dz) == ring;
    const int64_t along = isRow ? dx : dz, across = isRow ? dz : dx;
    return std::tuple(ring, !isRow, along < 0, along, across < 0);
}

} // namespace kivo::world
