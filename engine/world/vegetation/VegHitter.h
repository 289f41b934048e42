#pragma once

#include "engine/math3d/Vector.h"

#include <memory>

namespace kivo::world {

class IScene;
class VegetationMgr;

// A ball that pushes the plants of one scene aside: a model that walks through them, or a blast. It costs a frame
// something only when it has moved or changed its size. Main thread only.
class VegHitter {
public:
    VegHitter() = default;
    VegHitter(const VegHitter &) = delete;
    VegHitter &operator=(const VegHitter &) = delete;
    ~VegHitter() { Leave(); }

    // Nothing happens while it is in a scene already.
    void Enter(IScene &scene);
    void Leave();

    // In the world. False, and nothing changes, for a step of at most 0.0001 on every axis.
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

// In no scene. Null when the pool cannot grow.
VegHitterPtr AllocHitter();

} // namespace kivo::world
