#pragma once

#include "engine/math3d/Forward.h"

namespace kivo::world {

// For objects that have to follow their scene, because they keep positions in world space or play a sound. Such an
// object derives from this class as well, and the scene finds it in its tree. Main thread only.
class ISceneListener {
public:
    // The whole scene has been moved, including the object's node.
    virtual void OnSceneMoved(const math3d::Vector3 & /*offset*/) {}
    // The scene has become the active one, or has stopped being it.
    virtual void OnSceneActive(bool /*isActive*/) {}

protected:
    ~ISceneListener() = default;
};

} // namespace kivo::world
