#pragma once

#include "engine/math3d/Matrix.h"

#include <cstdint>
#include <span>

namespace kivo::world {

enum class BoundsSpace : int;

// Gives a character's physics access to its skeleton. Main thread only.
class IPhysicsBones {
public:
    struct Pose {
        uint8_t bone;
        math3d::Matrix world;
    };

    // -1 when there is none.
    virtual int GetBoneIndex(const char *name) const = 0;
    virtual math3d::Matrix GetBoneMatrix(uint8_t bone, BoundsSpace space) const = 0;

    // Physics takes control of these bones. They keep their pose until SetBones changes it. All other bones blend to
    // the bind pose, and follow their parents.
    virtual void AcquireBones(std::span<const uint8_t> bones) = 0;
    virtual void ReleaseBones() = 0;
    // Hot path.
    virtual void SetBones(std::span<const Pose> poses) = 0;
    // Moves all bones to the bind pose.
    virtual void ResetBones() = 0;

protected:
    ~IPhysicsBones() = default;
};

} // namespace kivo::world
