/*
 * Holds pointers to point clouds that share one cell size, and blends a record from the eight
 * cells around a point. Add keeps the cell sizes equal, so Sample can measure with the first point
 * cloud alone.
 */
#include "engine/world/scene/PointCloudMgr.h"

#include "engine/common/log/LogPrint.h"

#include <algorithm>
#include <cmath>

namespace kivo::world {

void PointCloudMgr::Add(const PointCloudData *set) {
    // Empty data has no cell size, so it must not be the first.
    if (!set || set->IsEmpty() || std::ranges::count(sets_, set)) return;
    if (!sets_.empty() && set->GetUnit() != sets_.front()->GetUnit())
        return common::LogError("point cloud data is not match: system unit %f, input data unit %f",
                                sets_.front()->GetUnit(), set->GetUnit());
    sets_.push_back(set);
}

bool PointCloudMgr::Sample(const math3d::Vector3 &point, PointCloudData::Record &out) const {
    PointCloudData::Corners corners = {};
    for (const PointCloudData *set : sets_) set->FindCorners(point, corners);
    // This also covers an empty list, where every corner is still null, so front() below is valid.
    if (std::ranges::count(corners, nullptr)) return false;

    const auto weights = [unit = sets_.front()->GetUnit()](float position) {
        const float fraction = position / unit - std::floor(position / unit);
        return std::array{1 - fraction, fraction};
    };
    const std::array x = weights(point.x), y = weights(point.y), z = weights(-point.z);
    out = {};
    for (size_t n = 0; n < corners.size(); ++n) {
        // Bits 2, 1 and 0 of n choose the side in x, y and z: n = 5 takes x[1], y[0] and z[1].
        const float weight = x[n >> 2] * y[n >> 1 & 1] * z[n & 1];
        for (size_t i = 0; i < out.size(); ++i) out[i] += weight * (*corners[n])[i];
    }
    return true;
}

} // namespace kivo::world
