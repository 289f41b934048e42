#pragma once

#include "engine/physics2d/IPhyScene2D.h"

#include <box2d/b2_math.h>

class b2World;

namespace kivo::physics2d {

class PhyObject2D;

// The queries of IPhyScene2D. They share one result. Hot path.
class Queries {
public:
    explicit Queries(const b2World &world) : world_(world) {}

    IColResult2D *HitByRay(const Vector2 &from, const Vector2 &to, uint16_t filter);
    IColResult2D *RayIntersect(const Vector2 &from, const Vector2 &to, uint16_t filter);
    IColResult2D *SweepTest(const PhyObject2D &object, const Vector2 &from, const Vector2 &to, uint16_t filter,
                            uint16_t group);

private:
    struct Crossing {
        float fraction;
        IPhyObject2D *object;
    };

    // Clears the result. Returns false if a point is out of range.
    bool Begin(const Vector2 &from, const Vector2 &to);

    const b2World &world_;
    ColResult2D result_;
    std::vector<Crossing> crossings_;
};

} // namespace kivo::physics2d
