#pragma once

#include "engine/world/scene/PointCloudData.h"

namespace kivo::world {

// The point clouds of a scene's nodes, which it borrows, as one field of baked light.
class PointCloudMgr {
public:
    // All have the unit of the first; one with another is refused.
    void Add(const PointCloudData *set);
    void Remove(const PointCloudData *set) { std::erase(sets_, set); }
    int GetCount() const { return int(sets_.size()); }

    // Mixes the eight cells around the point, each from the last set that has it. False, and nothing is written, when
    // one is missing. Hot.
    bool Sample(const math3d::Vector3 &point, PointCloudData::Record &out) const;

private:
    std::vector<const PointCloudData *> sets_;
};

} // namespace kivo::world
