#pragma once

#include "engine/math3d/Vector.h"
#include "engine/terrain/IndexLists.h"

#include <span>

namespace kivo::terrain {

// A tree of boxes over the triangles of a height field; a leaf is the two of one cell. The nodes lie depth first, and
// a walk passes over a subtree in one step, so it needs no stack.
class TriangleBVH {
public:
    TriangleBVH() = default;
    // The field is centred on the origin. A grid needs no sorting: building is one pass.
    TriangleBVH(std::span<const float> heights, int dimension, float unitSize);

    // Calls `visit(cell)`, until that answers false, for the cells whose boxes pass `meets(min, max)`. The boxes are a
    // little too large, so that nothing slips between two.
    template <class Meets, class Visit>
    void Walk(Meets meets, Visit visit) const {
        for (const Node *node = nodes_.data(), *end = node + nodes_.size(); node < end;) {
            if (!meets(node->min, node->max)) {
                node += node->escape;
                continue;
            }
            if (node->escape == 1 && !visit(GridPoint{node->column, node->row})) return;
            ++node;
        }
    }

private:
    struct Node {
        math3d::Vector3 min, max;
        int32_t escape; // the nodes of its subtree, itself included
        int16_t column, row;
    };
    struct Builder;

    std::vector<Node> nodes_;
};

} // namespace kivo::terrain
