#include "engine/terrain/TriangleBVH.h"

namespace kivo::terrain {

struct TriangleBVH::Builder {
    std::span<const float> heights;
    int dimension;
    float unitSize;
    Node *next;

    // The cells from `first` up to `end`.
    const Node &Add(GridPoint first, GridPoint end) {
        Node &node = *next++;
        const int columns = end.column - first.column, rows = end.row - first.row;
        float low, high;
        if (columns * rows == 1) {
            const float *near = &heights[GetIndex(first, dimension)], *far = near + dimension + 1;
            std::tie(low, high) = std::minmax({near[0], near[1], far[0], far[1]});
            low -= kSlack * unitSize, high += kSlack * unitSize;
        } else {
            GridPoint firstEnd = end, second = first;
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
    : unitSize_(unitSize), middle_(float(dimension) / 2), nodes_(size_t(2 * dimension * dimension - 1)) {
    Builder{heights, dimension, unitSize, nodes_.data()}.Add({0, 0}, {dimension, dimension});
}

} // namespace kivo::terrain
