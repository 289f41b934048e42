#pragma once

#include "engine/math3d/Vector.h"
#include "engine/terrain/IndexLists.h"

#include <algorithm>
#include <span>

namespace kivo::terrain {

// A bounding volume hierarchy over the triangles of a height field. A leaf is a block of 2 x 2 cells. The nodes are
// stored depth first, and a walk can skip a subtree in one step, so it needs no stack.
class TriangleBVH {
public:
    TriangleBVH() = default;
    // The field is centered on the origin. Building takes one pass, because a grid needs no sorting.
    TriangleBVH(std::span<const float> heights, int dimension, float unitSize);

    // Calls `visit(cell)` for the cells of all blocks whose boxes pass `meets(min, max)`, until it returns false.
    // `meets` must reject all boxes beside the area from `low` to `high`. The boxes are slightly enlarged, so that
    // nothing slips between two of them.
    template <class Meets, class Visit>
    void Walk(const math3d::Vector3 &low, const math3d::Vector3 &high, Meets meets, Visit visit) const {
        const Node *node = FindBranch(low, high);
        for (const Node *end = node + 2 * node->columns * node->rows - 1; node < end;) {
            const int blocks = node->columns * node->rows;
            if (!meets(GetCorner(node->column, node->low, node->row, -kSlack),
                       GetCorner(node->column + node->columns, node->high, node->row + node->rows, kSlack))) {
                node += 2 * blocks - 1; // its subtree, itself included
                continue;
            }
            if (blocks == 1 && !VisitCells(*node, visit)) return;
            ++node;
        }
    }

private:
    static constexpr float kSlack = 1e-3f; // of a cell

    static constexpr int kBlockSide = 2;

    // `low` and `high` are heights. The rest of the box follows from the blocks that the node covers.
    struct Node {
        float low, high;
        int16_t column, row, columns, rows;
    };
    struct Builder;

    template <class Visit>
    bool VisitCells(const Node &leaf, Visit visit) const {
        const int column = kBlockSide * leaf.column, row = kBlockSide * leaf.row;
        for (int r = row; r < std::min(row + kBlockSide, dimension_); ++r)
            for (int c = column; c < std::min(column + kBlockSide, dimension_); ++c)
                if (!visit(GridPoint{c, r})) return false;
        return true;
    }

    // Returns the smallest subtree with all cells below a box. This saves the tests of halves that are out of reach.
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
        return {(float(kBlockSide * column) + slack - middle_) * unitSize_, height,
                (float(kBlockSide * row) + slack - middle_) * unitSize_};
    }

    int dimension_ = 0;
    float unitSize_ = 0, middle_ = 0;
    std::vector<Node> nodes_;
};

} // namespace kivo::terrain
