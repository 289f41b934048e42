#pragma once

#include "engine/world/anim/SkeletalAnim.h"

namespace kivo::world {

// What a skeletal model asks for its pose. Scripts may keep it when the model has gone and has cleared it.
class Animator final : public SkeletalAnim {
public:
    void Update(bool withPose, const math3d::Matrix &world) { Tick(withPose, world); }
    // Whether the next Update may change the pose.
    bool IsAnimating() const { return GetCurrentState().clock.IsPlaying() || IsWaitingForKeys(); }
};

} // namespace kivo::world
