#pragma once

#include <LinearMath/btMotionState.h>

namespace kivo::collision {

// Where a body is to be shown, between two substeps. Only a copy: the main thread fills it before the body is simulated
// and reads it after each step, and no callback of the step touches a node or a bone.
struct BoneMotionState final : btMotionState {
    void getWorldTransform(btTransform &out) const override { out = pose; }
    void setWorldTransform(const btTransform &newPose) override { pose = newPose; }

    btTransform pose = btTransform::getIdentity();
};

} // namespace kivo::collision
