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

    // Calls `visit(cell)`, until that answers false, for the cells whose boxes pass `meets(min, max)`, which none does
    // that lies beside the ground from `low` to `high`. The boxes are a little too large, so that nothing slips between
    // two.
    template <class Meets, class Visit>
    void Walk(const math3d::Vector3 &low, const math3d::Vector3 &high, Meets meets, Visit visit) const {
        const Node *node = FindBranch(low, high);
        for (const Node *end = node + 2 * node->columns * node->rows - 1; node < end;) {
            const int cells = node->columns * node->rows;
            if (!meets(GetCorner(node->column, node->low, node->row, -kSlack),
                       GetCorner(node->column + node->columns, node->high, node->row + node->rows, kSlack))) {
                node += 2 * cells - 1; // its subtree, itself included
                continue;
            }
            if (cells == 1 && !visit(GridPoint{node->column, node->row})) return;
            ++node;
        }
    }

private:
    static constexpr float kSlack = 1e-3f; // of a cell

    // The cells that it covers tell the rest of its box.
    struct Node {
        float low, high;
        int16_t column, row, columns, rows;
    };
    struct Builder;

    // The smallest that has all cells under a box. Halves that it does not reach cost no test.
    const Node *FindBranch(const math3d::Vector3 &low, const math3d::Vector3 &high) const {
        const Node *node = nodes_.data();
        while (node->columns * node->rows > 1) {
            const Node *first = node + 1, *second = first + 2 * first->columns * first->rows - 1;
            const auto axis = first->row == second->row ? &math3d::Vector3::x : &math3d::Vector3::z;
            if (high.*axis < GetCorner(second->column, 0, second->row, -kSlack).*axis)
                node = first;
            else if (low.*axis > GetCorner(second->column, 0, second->row, kSlack).*axis)
                node = second;
            else
                break;
        }
        return node;
    }

    math3d::Vector3 GetCorner(int column, float height, int row, float slack) const {
        return {(float(column) + slack - middle_) * unitSize_, height, (float(row) + slack - middle_) * unitSize_};
    }

    float unitSize_ = 0, middle_ = 0;
    std::vector<Node> nodes_;
};

} // namespace kivo::terrain
