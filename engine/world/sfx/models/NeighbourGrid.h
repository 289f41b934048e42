#pragma once

#include "engine/math3d/Vector.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>
#include <vector>

namespace kivo::world {

// Finds points that are close to each other without testing all pairs. Reuses its memory in every build.
class NeighbourGrid {
public:
    // The points must be finite.
    void Build(std::span<const math3d::Vector3> points, float reach);

    // Visits the indices of all points within reach of `point`, including itself, and of some that are further away.
    template <class Visit>
    void ForEachNear(uint32_t point, Visit visit) const {
        const auto [x, y, z] = cells_[point];
        const int left = std::max(x - 1, 0), right = std::min(x + 2, size_[0]);
        for (int layer = std::max(z - 1, 0); layer < std::min(z + 2, size_[2]); ++layer)
            for (int row = std::max(y - 1, 0); row < std::min(y + 2, size_[1]); ++row)
                for (uint32_t i = starts_[Number({left, row, layer})]; i < starts_[Number({right, row, layer})]; ++i)
                    visit(sorted_[i]);
    }

private:
    using Cell = std::array<int, 3>;

    size_t Number(const Cell &cell) const { return size_t((cell[2] * size_[1] + cell[1]) * size_[0] + cell[0]); }

    Cell size_ = {};
    std::vector<Cell> cells_;      // cell of each point
    std::vector<uint32_t> sorted_; // indices of the points, sorted by cell
    std::vector<uint32_t> starts_; // where each cell starts in sorted_, and the end of the last
};

} // namespace kivo::world
