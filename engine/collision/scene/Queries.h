#pragma once

#include "engine/collision/ISceneCol.h"
#include "engine/collision/scene/ColResult.h"

class btCollisionWorld;

namespace kivo::collision {

// The queries of ISceneCol. They share one result. Hot path.
class Queries {
public:
    using Filter = ISceneCol::Filter;
    using Vector3 = math3d::Vector3;

    explicit Queries(btCollisionWorld &world) : world_(world) {}

    IColResult *HitByRay(const Vector3 &start, const Vector3 &end, const Filter &filter);
    IColResult *SweepTest(const IColObject &object, const Vector3 &start, const Vector3 &end, const Filter &filter);
    IColResult *SweepIntersect(const IColObject &object, const Vector3 &start, const Vector3 &end,
                               const Filter &filter);
    IColResult *StaticTest(const IColObject &object, const Filter &filter);
    // Resets the result and returns it.
    IColResult *Clear();

private:
    btCollisionWorld &world_;
    ColResult result_;
};

} // namespace kivo::collision
