#pragma once

#include "engine/world/scene/PointCloudData.h"

namespace kivo::world {

// Combines the point clouds of a scene's nodes into one field of baked light. The nodes own the data.
class PointCloudMgr {
public:
    // All point clouds must have the cell size of the first one. Others are refused.
    void Add(const PointCloudData *set);
    void Remove(const PointCloudData *set) { std::erase(sets_, set); }
    int GetCount() const { return int(sets_.size()); }

    // Blends the eight cells around the point. Each cell comes from the last point cloud that contains it. Returns
    // false and writes nothing if a cell is missing. Hot path.
    bool Sample(const math3d::Vector3 &point, PointCloudData::Record &out) const;

private:
    std::vector<const PointCloudData *> sets_;
};

} // namespace kivo::world
