#pragma once

#include "engine/world/anim/IKBone.h"
#include "engine/world/track/TransInfo.h"

#include <optional>
#include <span>
#include <vector>

namespace kivo::world {

struct BoneLink;

// Turns the bones on the way from a root to the last of its joints, so that a point of that one comes nearer to a
// target, by cyclic coordinate descent in every frame. All is in the model's space. A joint without a limit turns no
// further that way than the animation has turned it.
class IkChain {
public:
    // The offset is in the space of the last joint's bone. The chain rests after so many passes, or where its end is
    // as near to the target as `nearEnough`, without one a thousandth of its own length.
    void Set(std::span<const IKBone> joints, const math3d::Vector3 &endOffset, int passes,
             std::optional<float> nearEnough);
    void SetTarget(const math3d::Vector3 &target);
    // Does nothing without a target, or when the last joint is no bone.
    void Solve(std::span<const BoneLink> links, std::span<TransInfo> pose);
    // Turns the bones back in the pose that was solved last: the next animation may not name them.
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
    std::vector<Link> chain_;                              // of one solve, from the root
    std::vector<std::pair<uint16_t, TransInfo>> unturned_; // the joints' bones, as they were before
};

} // namespace kivo::world
