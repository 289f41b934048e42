#pragma once

#include "engine/math3d/Vector.h"
#include "engine/terrain/IndexLists.h"

#include <algorithm>
#include <span>

namespace kivo::terrain {

// A tree of boxes over the triangles of a height field; a leaf is a block of 2 x 2 cells. The nodes lie depth first,
// and a walk passes over a subtree in one step, so it needs no stack.
class TriangleBVH {
public:
    TriangleBVH() = default;
    // The field is centred on the origin. A grid needs no sorting: building is one pass.
    TriangleBVH(std::span<const float> heights, int dimension, float unitSize);

    // Calls `visit(cell)`, until that answers false, for the cells of the blocks whose boxes pass `meets(min, max)`,
    // which none does that lies beside the ground from `low` to `high`. The boxes are a little too large, so that
    // nothing slips between two.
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

    // The blocks that it covers tell the rest of its box.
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
        return {(float(kBlockSide * column) + slack - middle_) * unitSize_, height,
                (float(kBlockSide * row) + slack - middle_) * unitSize_};
    }

    int dimension_ = 0;
    float unitSize_ = 0, middle_ = 0;
    std::vector<Node> nodes_;
};

} // namespace kivo::terrain
