#pragma once

#include "engine/physics2d/IPhyScene2D.h"

#include <box2d/b2_math.h>

class b2World;

namespace kivo::physics2d {

class PhyObject2D;

// A scene's rays and sweeps (IPhyScene2D), with the result that they share. Hot.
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

    // Clears the result; false for a way beyond the limits.
    bool Begin(const Vector2 &from, const Vector2 &to);

    const b2World &world_;
    ColResult2D result_;
    std::vector<Crossing> crossings_;
};

} // namespace kivo::physics2d
