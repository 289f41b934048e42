#pragma once

#include "engine/world/track/TransInfo.h"

#include <optional>
#include <span>
#include <vector>

namespace kivo::world {

struct BoneLink;

// A bone that the solver may turn.
struct IkJoint {
    static constexpr float kLocked = 10000; // as a limit: no further that way than the animation has turned it

    uint16_t bone = 0;
    // Of its Euler angles, in degrees.
    math3d::Vector3 least = {kLocked, kLocked, kLocked}, most = {kLocked, kLocked, kLocked};
};

// Turns the bones on the way from a root to the last of its joints, so that a point of that one comes nearer to a
// target: two passes of cyclic coordinate descent in every frame. All is in the model's space.
class IkChain {
public:
    // The offset is in the space of the last joint's bone.
    void Set(std::span<const IkJoint> joints, const math3d::Vector3 &endOffset);
    void SetTarget(const math3d::Vector3 &target);
    // Does nothing without a target, or when the last joint is no bone.
    void Solve(std::span<const BoneLink> links, std::span<TransInfo> pose);

private:
    struct Link {
        TransInfo *local; // null for the offset
        const IkJoint *joint;
        math3d::Quaternion rotation;
        math3d::Vector3 position;
    };

    void UpdateWorld(size_t first);
    void Turn(const Link &link) const;

    std::vector<IkJoint> joints_;
    math3d::Vector3 endOffset_;
    std::optional<math3d::Vector3> target_;
    std::vector<Link> chain_; // of one solve, from the root
};

} // namespace kivo::world
