#pragma once

#include "engine/math3d/Matrix.h"

#include <cstdint>
#include <span>

namespace kivo::world {

enum class BoundsSpace : int;

// A character's skeleton as its physics sees it. Main thread only.
class IPhysicsBones {
public:
    struct Pose {
        uint8_t bone;
        math3d::Matrix world;
    };

    // -1 when there is none.
    virtual int GetBoneIndex(const char *name) const = 0;
    virtual math3d::Matrix GetBoneMatrix(uint8_t bone, BoundsSpace space) const = 0;

    // These stay as they stand until they are set; all others soon come to the bind pose, and follow their parents.
    virtual void TakeOver(std::span<const uint8_t> bones) = 0;
    virtual void GiveBack() = 0;
    // Hot.
    virtual void SetBones(std::span<const Pose> poses) = 0;
    // All go to the bind pose.
    virtual void ResetBones() = 0;

protected:
    ~IPhysicsBones() = default;
};

} // namespace kivo::world
