#pragma once

#include "engine/world/anim/IKBone.h"
#include "engine/world/track/TransInfo.h"

#include <optional>
#include <span>
#include <vector>

namespace kivo::world {

struct BoneLink;

// Inverse kinematics by cyclic coordinate descent. In every frame, turns the bones between a root and the last joint,
// so that a point on the last joint comes closer to a target. Everything is in the model's space. If a joint has no
// limit for an axis, it cannot turn farther in that direction than in the animation.
class IkChain {
public:
    // `endOffset` is relative to the bone of the last joint. The search ends after `passes` passes, or when the end of
    // the chain is within `nearEnough` of the target. The default is a thousandth of the chain's length.
    void Set(std::span<const IKBone> joints, const math3d::Vector3 &endOffset, int passes,
             std::optional<float> nearEnough);
    void SetTarget(const math3d::Vector3 &target);
    // Does nothing if there is no target, or if the last joint is not a bone.
    void Solve(std::span<const BoneLink> links, std::span<TransInfo> pose);
    // Restores the bones that were turned in the last solved pose. This is necessary because the next animation may not
    // drive them.
    void Undo(std::span<TransInfo> pose);

private:
    struct Link {
        TransInfo *local; // null for the offset
        const IKBone *joint;
        math3d::Quaternion rotation;
        math3d::Vector3 position;
    };

    void UpdateWorld(size_t first);
    void Turn(const Link &link) const;
    float GetLength() const;

    std::vector<IKBone> joints_;
    math3d::Vector3 endOffset_;
    int passes_ = 0;
    std::optional<float> nearEnough_;
    std::optional<math3d::Vector3> target_;
    std::vector<Link> chain_;                              // for one call of Solve, from the root
    std::vector<std::pair<uint16_t, TransInfo>> unturned_; // the joints' bones, as they were before
};

} // namespace kivo::world
