#pragma once

#include "engine/math3d/Vector.h"

#include <memory>

namespace kivo::world {

class IScene;
class VegetationMgr;

// A sphere that pushes the plants of a scene aside, for example for a character or an explosion. Costs time only in
// frames in which it has moved or changed its size. Main thread only.
class VegHitter {
public:
    VegHitter() = default;
    VegHitter(const VegHitter &) = delete;
    VegHitter &operator=(const VegHitter &) = delete;
    ~VegHitter() { Leave(); }

    // Does nothing if it is already in a scene.
    void Enter(IScene &scene);
    void Leave();

    // `position` is in world space. If it differs by at most 0.0001 on every axis, returns false and changes nothing.
    bool SetPosition(const math3d::Vector3 &position);
    void SetRadius(float radius);

    const math3d::Vector3 &GetPosition() const { return position_; }
    float GetRadius() const { return radius_; }

private:
    friend class VegetationMgr;

    void MarkMoved();

    math3d::Vector3 position_;
    float radius_ = 0;
    bool hasMoved_ = false; // since its scene last pushed plants
    VegetationMgr *owner_ = nullptr;
};

// Hitters come from a pool.
struct FreeHitter {
    void operator()(VegHitter *hitter) const;
};
using VegHitterPtr = std::unique_ptr<VegHitter, FreeHitter>;

// Returns a hitter that is not in a scene. Null if the pool cannot grow.
VegHitterPtr AllocHitter();

} // namespace kivo::world
