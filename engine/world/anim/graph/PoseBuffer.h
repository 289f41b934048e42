#pragma once

#include "engine/world/anim/Rig.h"
#include "engine/world/anim/Slerper.h"

#include <array>

namespace kivo::world {

// From 0 to 1 for each bone. Only as many count as the skeleton has.
using BoneShares = std::array<float, Rig::kMostBones>;

// What a node of an animation graph makes: each bone in its parent's space, and how much of it the node has written.
struct PoseBuffer {
    std::array<TransInfo, Rig::kMostBones> bones;
    BoneShares weights{};
};

// Lerp and TransInfoAdd for the bones of a pose, one after the other, most of which move by the same fraction. Hot.
class BoneMixer {
public:
    void operator()(TransInfo &to, const TransInfo &other, float t) {
        if (t >= 1) {
            to = other;
        } else if (to.eulerOrder | other.eulerOrder) [[unlikely]] {
            Lerp(to, other, t);
        } else {
            to.position += (other.position - to.position) * t;
            to.rotation = Slerp(to.rotation, other.rotation, t);
            to.scale += (other.scale - to.scale) * t;
        }
    }
    // Adds so much of the way from `base` to `other`.
    void Add(TransInfo &to, const TransInfo &base, TransInfo other, float t) {
        if (to.eulerOrder | base.eulerOrder | other.eulerOrder) [[unlikely]] {
            TransInfoAdd(other, base, -1, false);
            return TransInfoAdd(to, other, t, true);
        }
        const math3d::Quaternion way = UnitProduct(Conjugate(base.rotation), other.rotation);
        to.position += (other.position - base.position) * t;
        to.rotation = UnitProduct(to.rotation, t >= 1 ? way : Slerp({}, way, t));
        to.scale += (other.scale - base.scale) * t;
    }

private:
    math3d::Quaternion Slerp(const math3d::Quaternion &from, const math3d::Quaternion &to, float t) {
        if (t != t_) slerp_ = Slerper(t_ = t);
        return slerp_(from, to);
    }

    float t_ = 0;
    Slerper slerp_{0};
};

} // namespace kivo::world
