#pragma once

#include "engine/world/anim/Rig.h"
#include "engine/world/anim/Slerper.h"

#include <array>
#include <cmath>

namespace kivo::world {

// A value from 0 to 1 for each bone. Entries beyond the skeleton's bones are not used.
using BoneShares = std::array<float, Rig::kMaxBones>;

// The result of an animation node: the transform of each bone relative to its parent, and how much of it the node has
// written.
struct PoseBuffer {
    std::array<TransInfo, Rig::kMaxBones> bones;
    BoneShares weights{};
};

// Lerp and TransInfoAdd for all bones of a pose, one after the other. Most bones use the same fraction, so the
// preparation for it is reused. Hot path.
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
    // Adds the difference between `base` and `other`, multiplied by `t`.
    void Add(TransInfo &to, const TransInfo &base, const TransInfo &other, float t) {
        if (to.eulerOrder | base.eulerOrder | other.eulerOrder) [[unlikely]] {
            TransInfo difference = other;
            TransInfoAdd(difference, base, -1, false);
            return TransInfoAdd(to, difference, t, true);
        }
        const Float4 turnBack = std::bit_cast<Float4>(base.rotation) * Float4{-1, -1, -1, 1};
        auto difference = std::bit_cast<math3d::Quaternion>(Product(turnBack, std::bit_cast<Float4>(other.rotation)));
        if (t < 1) difference = Slerp({}, difference, t);
        to.position += (other.position - base.position) * t;
        to.rotation = Unit(Product(std::bit_cast<Float4>(to.rotation), std::bit_cast<Float4>(difference)));
        to.scale += (other.scale - base.scale) * t;
    }

private:
    typedef float Float4 __attribute__((vector_size(16)));

    // UnitProduct in two parts that stay in registers, so that a chain of products only has to be normalized once.
    static Float4 Product(Float4 p, Float4 q) {
        return p[3] * q + p[0] * Float4{1, -1, 1, -1} * __builtin_shufflevector(q, q, 3, 2, 1, 0) +
               p[1] * Float4{1, 1, -1, -1} * __builtin_shufflevector(q, q, 2, 3, 0, 1) +
               p[2] * Float4{-1, 1, 1, -1} * __builtin_shufflevector(q, q, 1, 0, 3, 2);
    }
    static math3d::Quaternion Unit(Float4 q) {
        const Float4 squares = q * q;
        const float sum = squares[0] + squares[1] + squares[2] + squares[3];
        return std::bit_cast<math3d::Quaternion>(sum > 0 ? q / std::sqrt(sum) : q);
    }

    [[gnu::always_inline]] math3d::Quaternion Slerp(const math3d::Quaternion &from, const math3d::Quaternion &to,
                                                    float t) {
        if (t != t_) slerp_ = Slerper(t_ = t);
        return slerp_(from, to);
    }

    float t_ = 0;
    Slerper slerp_{0};
};

} // namespace kivo::world
