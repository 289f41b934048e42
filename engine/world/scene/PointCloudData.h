#pragma once

#include "engine/math3d/AABB.h"

#include <array>
#include <span>
#include <vector>

namespace kivo::world {

// Baked light on a grid of cubic cells. The z axis of the grid is opposite to that of the world. Any thread may load
// it.
class PointCloudData {
public:
    // Spherical harmonics: nine coefficients of red, then of green, then of blue.
    using Record = std::array<float, 27>;
    // The records around a point. In the index, bit 2 is the direction along x, bit 1 along y, and bit 0 along z.
    using Corners = std::array<const Record *, 8>;

    math3d::Vector3 origin; // in the world

    // If the data is truncated or invalid, the object stays empty. If there is an unknown chunk, everything before it
    // is kept.
    bool Load(const char *path);
    bool Read(std::span<const uint8_t> bytes);

    bool IsEmpty() const { return records_.empty() || unit_ == 0; }
    float GetUnit() const { return unit_; } // the edge of a cell
    const AABB &GetBounds() const { return bounds_; }

    // Null where there is none.
    const Record *GetCell(int32_t i, int32_t j, int32_t k) const;
    const Record *FindCell(const math3d::Vector3 &point) const;
    // Only writes the corners that exist in this data. Hot path.
    void FindCorners(const math3d::Vector3 &point, Corners &corners) const;

    // Returns the format that IModelLighting::SetSHLighting expects.
    static std::array<float, 28> Pack(const Record &record);

private:
    class Reader;

    // Computes the offset from the lowest corner of the bounds. Returns false if the point is beyond one of the two
    // corners.
    bool Locate(const math3d::Vector3 &point, math3d::Vector3 &offset) const;

    AABB bounds_ = AABB().SetEmpty();
    std::vector<uint32_t> cells_; // record index of each cell; x changes fastest, then y
    std::vector<Record> records_;
    std::array<int32_t, 3> size_ = {};
    float unit_ = 0;
};

} // namespace kivo::world
