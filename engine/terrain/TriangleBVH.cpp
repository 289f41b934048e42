/*
 * Fills the node array in one recursion. The constructor allocates the exact number of nodes, and
 * Builder halves the grid of blocks down to single ones, then merges their height ranges on the
 * way back up.
 */
#include "engine/terrain/TriangleBVH.h"

#include "engine/common/RoundUp.h"

namespace kivo::terrain {

struct TriangleBVH::Builder {
    std::span<const float> heights;
    int dimension;
    float unitSize;
    Node *next;

    // Adds the node for the blocks from `first` up to `end`, and all nodes below it.
    const Node &Add(GridPoint first, GridPoint end) {
        // Taken before the recursion, so that a parent precedes both its subtrees. Walk and
        // FindBranch compute their jumps from this order.
        Node &node = *next++;
        const int columns = end.column - first.column, rows = end.row - first.row;
        float low, high;
        if (columns * rows == 1) {
            const int column = kBlockSide * first.column, row = kBlockSide * first.row;
            low = high = heights[GetIndex({column, row}, dimension)];
            // `<=` includes the vertices on the far edges, which neighboring blocks share.
            for (int r = row; r <= std::min(row + kBlockSide, dimension); ++r)
                for (int c = column; c <= std::min(column + kBlockSide, dimension); ++c) {
                    const float height = heights[GetIndex({c, r}, dimension)];
                    low = std::min(low, height), high = std::max(high, height);
                }
            low -= kSlack * unitSize, high += kSlack * unitSize;
        } else {
            GridPoint firstEnd = end, second = first;
            // The longer side is at least 2 here, so neither half is empty: 5 columns become 2 and
            // 3.
            if (columns > rows)
                firstEnd.column = second.column = first.column + columns / 2;
            else
                firstEnd.row = second.row = first.row + rows / 2;
            const Node &a = Add(first, firstEnd), &b = Add(second, end);
            low = std::min(a.low, b.low), high = std::max(a.high, b.high);
        }
        return node = {low, high, int16_t(first.column), int16_t(first.row), int16_t(columns), int16_t(rows)};
    }
};

TriangleBVH::TriangleBVH(std::span<const float> heights, int dimension, float unitSize)
    : dimension_(dimension), unitSize_(unitSize), middle_(float(dimension) / 2) {
    const int blocks = common::DivideUp(dimension, kBlockSide); // along an edge
    // A binary tree with n leaves has 2n - 1 nodes: 17 for 3 x 3 blocks. Builder holds pointers
    // into this array, so it must not grow afterwards.
    nodes_.resize(size_t(2 * blocks * blocks - 1));
    Builder{heights, dimension, unitSize, nodes_.data()}.Add({0, 0}, {blocks, blocks});
}

} // namespace kivo::terrain
