/*
 * Bends a chain of bones towards a target by turning one joint at a time, from the end back to the
 * root. Solve collects the links from the pose, then repeats passes in which Turn changes a bone's
 * local rotation and UpdateWorld carries the change on to the end. The links point into the
 * caller's pose and into joints_, so they are only valid during that call. The original bones are
 * kept in unturned_ until Undo.
 */
#include "engine/world/anim/IkChain.h"

#include "engine/math3d/Angles.h"
#include "engine/world/anim/Rig.h"
#include "engine/world/anim/RotationBetween.h"

#include <algorithm>

namespace kivo::world {

using math3d::Quaternion;
using math3d::Vector3;

namespace {

constexpr int kMaxPasses = 1000;
// Fractions of the chain's length.
constexpr float kNearEnough = 1e-3f;
constexpr float kMinMovement = 1e-4f;
constexpr float kMinSine = 1e-6f;
constexpr auto kOrder = math3d::EulerOrder::XZY;

Vector3 AnglesOf(const Quaternion &rotation) {
    Vector3 angles;
    math3d::QuaternionToEuler(rotation, angles.x, angles.y, angles.z, kOrder);
    return angles;
}

// One infinite or NaN component makes the sum non-finite. So does a component of about 1e20,
// because its square overflows a float.
bool IsFinite(const Vector3 &v) { return std::isfinite(v.Dot(v)); }

} // namespace

void IkChain::Set(std::span<const IKBone> joints, const Vector3 &endOffset, int passes,
                  std::optional<float> nearEnough) {
    joints_.assign(joints.begin(), joints.end());
    endOffset_ = IsFinite(endOffset) ? endOffset : Vector3{};
    passes_ = std::min(passes, kMaxPasses);
    nearEnough_ = nearEnough;
}

// An invalid target is ignored, and the previous one stays in force.
void IkChain::SetTarget(const Vector3 &target) {
    if (IsFinite(target)) target_ = target;
}

void IkChain::Solve(std::span<const BoneLink> links, std::span<TransInfo> pose) {
    // Has no effect if the caller has already called Undo. Otherwise it overwrites these bones
    // with their stored values, so Undo must come before a new pose is written.
    Undo(pose);
    if (!target_ || joints_.empty() || joints_.back().boneIndex >= links.size()) return;
    chain_.clear();
    if (!endOffset_.IsZero()) chain_.push_back({});
    for (uint16_t bone = joints_.back().boneIndex; bone != kNoBone; bone = links[bone].parent) {
        const auto joint = std::ranges::find(joints_, bone, &IKBone::boneIndex);
        // Bones without a joint stay in the chain because they carry the others, but they are
        // never turned.
        chain_.push_back({&pose[bone], joint == joints_.end() ? nullptr : &*joint});
        if (joint != joints_.end()) unturned_.emplace_back(bone, pose[bone]);
    }
    std::ranges::reverse(chain_);
    UpdateWorld(0);

    const float length = GetLength(), nearEnough = nearEnough_.value_or(kNearEnough * length);
    // A reference, so it follows each UpdateWorld. The chain must not grow or shrink from here on.
    const Vector3 &end = chain_.back().position;
    // Lets the first pass run, unless the length is 0.
    float moved = length;
    for (int pass = 0; pass < passes_ && moved > kMinMovement * length && (*target_ - end).Length() > nearEnough;
         ++pass) {
        const Vector3 before = end;
        // Skips the last link, since turning it would not move its own position. With four links,
        // i is 2, 1 and 0.
        for (size_t i = chain_.size() - 1; i-- > 0;) {
            if (!chain_[i].joint) continue;
            Turn(chain_[i]);
            UpdateWorld(i);
        }
        moved = (end - before).Length();
    }
}

void IkChain::Undo(std::span<TransInfo> pose) {
    for (const auto &[bone, local] : unturned_) pose[bone] = local;
    unturned_.clear();
}

void IkChain::UpdateWorld(size_t first) {
    for (size_t i = first; i < chain_.size(); ++i) {
        Link &link = chain_[i];
        const Link before = i > 0 ? chain_[i - 1] : Link{};
        // Scales are not applied to the positions. The offset link has no bone, so it uses
        // endOffset_ and takes over the rotation before it.
        link.position = before.position + before.rotation.Rotate(link.local ? link.local->position : endOffset_);
        link.rotation = link.local ? UnitProduct(before.rotation, link.local->GetQuaternion()) : before.rotation;
    }
}

// Starts at the first joint, because everything before it never moves.
float IkChain::GetLength() const {
    float length = 0;
    // A joint is always found, because the chain contains the bone of the last one.
    for (auto link = std::ranges::find_if(chain_, &Link::joint); link + 1 < chain_.end(); ++link)
        length += (link[1].position - link->position).Length();
    return length;
}

void IkChain::Turn(const Link &link) const {
    // Both points are seen from the bone's own axes, so the turn is multiplied on the right of its
    // local rotation.
    const auto seen = [&](const Vector3 &point) { return Conjugate(link.rotation).Rotate(point - link.position); };
    const std::optional<Quaternion> turn = RotationBetween(seen(chain_.back().position), seen(*target_), kMinSine);
    if (!turn) return;
    const Quaternion rotation = link.local->GetQuaternion();
    const Vector3 before = AnglesOf(rotation);
    Vector3 after = AnglesOf(UnitProduct(rotation, *turn));
    for (float Vector3::*axis : {&Vector3::x, &Vector3::y, &Vector3::z}) {
        const auto limit = [&](const Vector3 &degrees) {
            // Without a limit, the bound is the angle at the start of this turn. With a minimum of
            // -10 degrees, no maximum and an angle of 30, a wanted 50 becomes 30, and a wanted -20
            // becomes -10.
            return degrees.*axis == IKBone::kNoLimit ? before.*axis : degrees.*axis * math3d::kRadiansPerDegree;
        };
        const float least = limit(link.joint->minAngles), most = limit(link.joint->maxAngles);
        float &angle = after.*axis;
        angle = angle < least ? least : angle > most ? most : angle;
    }
    // A NaN passes both comparisons above unchanged, so it must be caught before the pose is
    // written.
    if (!IsFinite(after)) return;
    // Zero marks the rotation as a quaternion; otherwise it would be read as Euler angles.
    link.local->eulerOrder = 0;
    math3d::QuaternionFromEuler(after.x, after.y, after.z, link.local->rotation, kOrder);
}

} // namespace kivo::world
