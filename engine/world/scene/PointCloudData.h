#pragma once

#include "engine/math3d/AABB.h"

#include <array>
#include <span>
#include <vector>

namespace kivo::world {

// Baked light on a grid of cubic cells, whose z axis runs against the world's. Loaded on any thread.
class PointCloudData {
public:
    // Spherical harmonics: nine coefficients of red, then of green, then of blue.
    using Record = std::array<float, 27>;
    // Those around a point. Bit 2 of the index is the way along x, bit 1 along y, bit 0 along z.
    using Corners = std::array<const Record *, 8>;

    math3d::Vector3 origin; // in the world

    // A file that is cut or makes no sense leaves it empty; of one with an unknown chunk, what came before stays.
    bool Load(const char *path);
    bool Read(std::span<const uint8_t> bytes);

    bool IsEmpty() const { return records_.empty() || unit_ == 0; }
    float GetUnit() const { return unit_; } // the edge of a cell
    const AABB &GetBounds() const { return bounds_; }

    // Null where there is none.
    const Record *GetCell(int32_t i, int32_t j, int32_t k) const;
    const Record *FindCell(const math3d::Vector3 &point) const;
    // Writes those that it has. Hot.
    void FindCorners(const math3d::Vector3 &point, Corners &corners) const;

    // As IModelLighting::SetSHLighting takes it.
    static std::array<float, 28> Pack(const Record &record);

private:
    class Reader;

    // From the lowest corner of the bounds. False for a point beyond one of the two corners.
    bool Locate(const math3d::Vector3 &point, math3d::Vector3 &offset) const;

    AABB bounds_ = AABB().SetEmpty();
    std::vector<uint32_t> cells_; // the index of each one's record; x runs fastest, then y
    std::vector<Record> records_;
    std::array<int32_t, 3> size_ = {};
    float unit_ = 0;
};

} // namespace kivo::world
