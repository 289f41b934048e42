#pragma once

#include <array>
#include <compare>
#include <cstddef>
#include <cstdint>
#include <vector>

// How a chunk's cells become triangles, for drawing, queries and collision alike. A chunk of the dimension d has d x d
// cells, and its vertex (column, row) has the index (d + 1) * row + column. Triangles run clockwise from above.

namespace kivo::terrain {

using Indices = std::vector<uint16_t>;

struct GridPoint {
    int column, row;
};
using GridTriangle = std::array<GridPoint, 3>;

// Diagonals alternate, so that each block of 2 x 2 cells is a fan around its middle.
constexpr bool HasRisingDiagonal(GridPoint cell) { return ((cell.column ^ cell.row) & 1) == 0; }

constexpr std::array<GridTriangle, 2> SplitCell(GridPoint cell) {
    const auto [c, r] = cell;
    if (HasRisingDiagonal(cell))
        return {{{{{c, r}, {c + 1, r + 1}, {c + 1, r}}}, {{{c, r}, {c, r + 1}, {c + 1, r + 1}}}}};
    return {{{{{c + 1, r}, {c, r}, {c, r + 1}}}, {{{c + 1, r}, {c, r + 1}, {c + 1, r + 1}}}}};
}

constexpr uint16_t GetIndex(GridPoint vertex, int dimension) {
    return uint16_t((dimension + 1) * vertex.row + vertex.column);
}

// Returns the triangles of the cells for which `isWanted(cell)` is true, at full detail.
template <class Wanted>
Indices ListCells(int dimension, Wanted isWanted) {
    Indices indices;
    indices.reserve(size_t(6 * dimension * dimension));
    for (int row = 0; row < dimension; ++row)
        for (int column = 0; column < dimension; ++column)
            if (isWanted(GridPoint{column, row}))
                for (const GridTriangle &triangle : SplitCell({column, row}))
                    for (const GridPoint corner : triangle) indices.push_back(GetIndex(corner, dimension));
    return indices;
}

// The number of cells along an edge. A border is never coarser than the chunk itself.
struct Resolutions {
    // The position of the neighbor at each border, relative to the chunk.
    static constexpr GridPoint kNeighbours[4] = {{0, -1}, {1, 0}, {0, 1}, {-1, 0}};

    int own = 0;
    std::array<int, 4> borders = {};

    auto operator<=>(const Resolutions &) const = default;
};

// Halves the dimension for each level, while the result is even: only even resolutions can be connected to a finer
// border.
int GetResolution(int dimension, int level);
// Returns the triangles of the whole chunk. All resolutions must come from GetResolution.
Indices ListLevel(int dimension, const Resolutions &resolutions);

} // namespace kivo::terrain
