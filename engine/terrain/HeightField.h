#pragma once

#include "engine/collision/IColSurface.h"
#include "engine/terrain/ITerrain.h"
#include "engine/terrain/TriangleBVH.h"

#include <algorithm>
#include <cmath>

namespace kivo::terrain {

// The ground of one chunk at full detail, in its own space, which is centered on the chunk. All queries for triangles
// of the ground use it. Thread-safe. Only physics bodies pass through its holes.
class HeightField final : public collision::IColSurface {
public:
    // A position on the ground: its cell, and its position within the cell from 0 to 1.
    struct Spot {
        GridPoint cell;
        float x, z;
    };

    // `heights` has (dimension + 1)² entries, and `masks` as many or none. `holes` has one entry for each row, with a
    // bit for each cell that is a hole, or no entries.
    HeightField(int dimension, float unitSize, std::vector<float> heights, std::vector<uint32_t> masks,
                std::vector<uint64_t> holes);

    int GetDimension() const { return dimension_; }
    float GetUnitSize() const { return unitSize_; }
    std::span<const float> GetHeights() const { return heights_; }
    uint32_t GetMask(GridPoint vertex) const { return masks_.empty() ? 0 : masks_[GetIndex(vertex, dimension_)]; }
    bool IsHole(GridPoint cell) const { return !holes_.empty() && holes_[size_t(cell.row)] >> cell.column & 1; }
    math3d::Vector3 GetVertex(GridPoint vertex) const {
        return {(float(vertex.column) - middle_) * unitSize_, heights_[GetIndex(vertex, dimension_)],
                (float(vertex.row) - middle_) * unitSize_};
    }

    // Returns false outside the chunk, but allows for rounding at its edge. This and GetHeight are on the hot path.
    bool Locate(float x, float z, Spot &spot) const {
        constexpr float kRim = 0.02f;
        x = x * cellsPerUnit_ + middle_, z = z * cellsPerUnit_ + middle_;
        if (!(std::abs(x - middle_) <= middle_ + kRim && std::abs(z - middle_) <= middle_ + kRim)) return false;
        spot.cell = {std::min(int(x), dimension_ - 1), std::min(int(z), dimension_ - 1)};
        spot.x = x - float(spot.cell.column), spot.z = z - float(spot.cell.row);
        return true;
    }
    float GetHeight(const Spot &spot, math3d::Vector3 *normal) const {
        const float *near = &heights_[GetIndex(spot.cell, dimension_)], *far = near + dimension_ + 1;
        // Each triangle has one edge along x and one along z, which meet at its right angle.
        const bool isRising = HasRisingDiagonal(spot.cell);
        const int row = spot.z >= (isRising ? spot.x : 1 - spot.x), column = row ^ int(isRising);
        const float *alongX = near + row * (dimension_ + 1);
        const float riseX = alongX[1] - alongX[0], riseZ = far[column] - near[column];
        if (normal)
            *normal = math3d::Vector3{-riseX, unitSize_, -riseZ} /
                      std::sqrt(riseX * riseX + unitSize_ * unitSize_ + riseZ * riseZ);
        return alongX[column] + riseX * (spot.x - float(column)) + riseZ * (spot.z - float(row));
    }

    // Returns the nearest hit from above, or `t` if there is none before it.
    float HitByRay(const math3d::Line3 &segment, float t) const;
    // The box and the triangles are in a space in which the center of the chunk is at `origin`.
    void AABBCast(const AABB &box, const math3d::Vector3 &origin, ITerrain::IntersectCallback &callback) const;

    AABB GetBounds() const override;
    void Visit(const Sweep &sweep, IVisitor &visitor) const override;

private:
    // Calls `take(number, triangle, corners)` for each triangle whose bounding box passes `meets(min, max)`, until it
    // returns false. None of these triangles may be outside of `low` and `high`.
    template <class Meets, class Take>
    void WalkTriangles(const math3d::Vector3 &low, const math3d::Vector3 &high, Meets meets, Take take) const;

    int dimension_ = 0;
    float unitSize_ = 0, cellsPerUnit_ = 0, middle_ = 0;
    std::vector<float> heights_;
    std::vector<uint32_t> masks_;
    std::vector<uint64_t> holes_;
    TriangleBVH tree_;
};

} // namespace kivo::terrain
