#pragma once

#include <LinearMath/btMotionState.h>

namespace kivo::collision {

// The pose in which a body is shown, which may be between two substeps. This is only a copy: the main thread sets it
// before the body is simulated and reads it after each step, so the step itself never touches a node or a bone.
struct BoneMotionState final : btMotionState {
    void getWorldTransform(btTransform &out) const override { out = pose; }
    void setWorldTransform(const btTransform &newPose) override { pose = newPose; }

    btTransform pose = btTransform::getIdentity();
};

} // namespace kivo::collision
