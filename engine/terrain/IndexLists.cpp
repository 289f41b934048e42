#include "engine/terrain/IndexLists.h"

#include <cstddef>

namespace kivo::terrain {

namespace {

// Returns the number of pieces into which an edge between two coarse vertices is divided. It is only above 1 at a finer
// border.
int CountPieces(GridPoint from, GridPoint to, const Resolutions &resolutions) {
    const int own = resolutions.own;
    const bool isOnBorder[4] = {from.row == 0 && to.row == 0, from.column == own && to.column == own,
                                from.row == own && to.row == own, from.column == 0 && to.column == 0};
    for (size_t border = 0; border < 4; ++border)
        if (isOnBorder[border]) return resolutions.borders[border] / own;
    return 1;
}

// Adds a triangle, or a fan if one of its edges is at a finer border. The fan starts at the opposite corner. With an
// even resolution, no triangle has two such edges.
void AddTriangle(Indices &indices, const GridTriangle &coarse, int dimension, const Resolutions &resolutions) {
    const int step = dimension / resolutions.own;
    size_t edge = 2;
    while (edge > 0 && CountPieces(coarse[edge], coarse[(edge + 1) % 3], resolutions) == 1) --edge;
    const int pieces = CountPieces(coarse[edge], coarse[(edge + 1) % 3], resolutions);
    const auto index = [&](size_t corner) { return step * GetIndex(coarse[(edge + corner) % 3], dimension); };
    const int stride = (index(1) - index(0)) / pieces;
    for (int piece = 0; piece < pieces; ++piece)
        for (const int corner : {index(0) + piece * stride, index(0) + (piece + 1) * stride, index(2)})
            indices.push_back(uint16_t(corner));
}

} // namespace

int GetResolution(int dimension, int level) {
    for (; level > 0 && dimension % 4 == 0; --level) dimension /= 2;
    return dimension;
}

Indices ListLevel(int dimension, const Resolutions &resolutions) {
    Indices indices;
    for (int row = 0; row < resolutions.own; ++row)
        for (int column = 0; column < resolutions.own; ++column)
            for (const GridTriangle &triangle : SplitCell({column, row}))
                AddTriangle(indices, triangle, dimension, resolutions);
    return indices;
}

} // namespace kivo::terrain
