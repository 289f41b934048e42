#pragma once

#include "engine/math3d/Forward.h"

namespace kivo::world {

// What keeps something of its own that goes with its scene: places in the world's space, or a sound that plays by
// itself. An object derives from this as well, and its scene finds it below its root. Main thread only.
class ISceneFollower {
public:
    // The whole scene has been moved, and the object's node with it.
    virtual void OnSceneMoved(const math3d::Vector3 & /*offset*/) {}
    // The scene has become the active one, or is it no more.
    virtual void OnSceneActive(bool /*isActive*/) {}

protected:
    ~ISceneFollower() = default;
};

} // namespace kivo::world
