#pragma once

#include "engine/collision/PhysicsSpace.h"
#include "engine/collision/objects/BoneMotionState.h"
#include "engine/collision/objects/ColUserData.h"
#include "engine/collision/ragdoll/RagdollConstructInfo.h"
#include "engine/world/mesh/MeshArrays.h"

#include <BulletDynamics/Dynamics/btRigidBody.h>

#include <utility>

class btConvexShape;

namespace kivo::collision {

class Ragdoll;

// One body of a ragdoll, at an offset from its bone, or from the model's node if that is kNoBone.
class RagdollPart final : public btRigidBody {
public:
    // Returns null for any other body. Hot path.
    static const RagdollPart *Of(const btCollisionObject &body) {
        const ColUserData *data = ColUserData::Of(body);
        return data && data->kind == ColKind::RagdollPart ? static_cast<const RagdollPart *>(&body) : nullptr;
    }
    static RagdollPart *Of(btCollisionObject &body) { return const_cast<RagdollPart *>(Of(std::as_const(body))); }

    // It has no shape until Resize. The record's size and position are those for a model of scale 1.
    RagdollPart(Ragdoll &ragdoll, BodyRecord record, uint8_t bone);
    ~RagdollPart() override;
    // Builds the shape for this scale. If that fails, logs an error, keeps the old shape, and returns false. Call only
    // outside a scene.
    bool Resize(float scale);

    Ragdoll &GetRagdoll() const { return ragdoll_; }
    uint8_t GetBone() const { return bone_; }
    const std::string &GetSound() const { return record_.sound; }
    void SetSound(const std::string &name) { record_.sound = name; }
    const btTransform &GetOffset() const { return offset_; }

    const btTransform &GetShownPose() const { return state_.pose; }
    // The world transform of the bone or node that results from the pose in which the body is shown.
    Matrix GetFrame() const { return ToWorld(state_.pose * inverseOffset_, frameScale_); }
    const Vector3 &GetFrameScale() const { return frameScale_; }
    // Teleports the body to where it belongs for this world transform of its bone or node. Keeps the scale for
    // GetFrame. Returns false and changes nothing if the transform is out of range.
    bool PlaceOn(const Matrix &frame);
    void Place(const btTransform &pose);

    // Sets the world's gravity, times the ragdoll's gravity scale.
    void TakeGravity(const btVector3 &gravity);

    // --- Sleeping. Bullet puts bodies that touch or are joined to sleep only when all of them want to, and wakes them
    // together

    void Wake();
    // Called after each substep. `isSampled` is true a few times per second, to check how far the body has moved. Hot
    // path.
    void CheckRest(bool isSampled);
    // Called when the body is moved with its scene, which does not count as movement.
    void MoveRest(const btVector3 &step) { restPose_.getOrigin() += step; }

private:
    ColUserData userData_;
    Ragdoll &ragdoll_;
    BoneMotionState state_;
    btTransform offset_, inverseOffset_;
    Vector3 frameScale_ = {1, 1, 1};
    uint8_t bone_;
    btTransform restPose_ = btTransform::getIdentity(); // the body has been near this pose since it last moved
    btVector3 half_;                                    // half extents of its bounding box, in its own space
    float radius_ = 0;
    std::unique_ptr<btConvexShape> shape_;
    BodyRecord record_;
};

// --- Shared by all explosions

inline constexpr float kLift = 0.5f;                  // added to the y of a jointed body's direction
inline constexpr float kNoDirection = 1.4210855e-14f; // squared length; shorter vectors have no direction

inline void WakeIfSleeping(btRigidBody &body) {
    if (body.getActivationState() == ISLAND_SLEEPING) body.activate();
}

} // namespace kivo::collision
