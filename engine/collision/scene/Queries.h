#pragma once

#include "engine/collision/ISceneCol.h"
#include "engine/collision/scene/ColResult.h"

class btCollisionWorld;

namespace kivo::collision {

// A scene's rays, sweeps and overlaps (ISceneCol), with the result that they share. Hot.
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
    // Nothing is found any more.
    IColResult *Clear();

private:
    btCollisionWorld &world_;
    ColResult result_;
};

} // namespace kivo::collision
