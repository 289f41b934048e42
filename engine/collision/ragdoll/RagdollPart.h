#pragma once

#include "engine/collision/PhysicsSpace.h"
#include "engine/collision/objects/BoneMotionState.h"
#include "engine/collision/objects/ColUserData.h"
#include "engine/collision/ragdoll/RagdollConstructInfo.h"
#include "engine/world/mesh/MeshArrays.h"

#include <BulletDynamics/Dynamics/btRigidBody.h>

class btConvexShape;

namespace kivo::collision {

class Ragdoll;

// One body of a ragdoll, at an offset from its bone, or from the model's node if that is kNoBone.
class RagdollPart final : public btRigidBody {
public:
    // Null for any other body. Hot.
    static const RagdollPart *Of(const btCollisionObject &body) {
        const ColUserData *data = ColUserData::Of(body);
        return data && data->kind == ColKind::RagdollPart ? static_cast<const RagdollPart *>(&body) : nullptr;
    }
    static RagdollPart *Of(btCollisionObject &body) { return const_cast<RagdollPart *>(Of(std::as_const(body))); }

    // It has no shape yet. The record's size and position are as in a model of scale 1.
    RagdollPart(Ragdoll &ragdoll, BodyRecord record, uint8_t bone);
    ~RagdollPart() override;
    // False, with an error line, when that gives no shape; it then keeps the one that it has. Outside a scene only.
    bool Resize(float scale);

    Ragdoll &GetRagdoll() const { return ragdoll_; }
    uint8_t GetBone() const { return bone_; }
    const std::string &GetSound() const { return record_.sound; }
    void SetSound(const std::string &name) { record_.sound = name; }
    const btTransform &GetOffset() const { return offset_; }

    const btTransform &GetShownPose() const { return state_.pose; }
    // Of its bone or node, by that.
    Matrix GetFrame() const { return ToWorld(state_.pose * inverseOffset_, frameScale_); }
    const Vector3 &GetFrameScale() const { return frameScale_; }
    // It jumps there. The frame's scale is kept for GetFrame; an unsound frame gives false and changes nothing.
    bool PlaceOn(const Matrix &frame);
    void Place(const btTransform &pose);

    // The world's, by its ragdoll's scale.
    void TakeGravity(const btVector3 &gravity);

    // --- Its rest. Bullet puts it to sleep with all that it touches or is joined to, when each of them wants to, and
    // wakes them together

    void Wake();
    // After each substep; a few times a second it is also seen how far it has come. Hot.
    void CheckRest(bool isSampled);
    // It has been moved, and that is no unrest.
    void MoveRest(const btVector3 &step) { restPose_.getOrigin() += step; }

private:
    ColUserData userData_;
    Ragdoll &ragdoll_;
    BoneMotionState state_;
    btTransform offset_, inverseOffset_;
    Vector3 frameScale_ = {1, 1, 1};
    uint8_t bone_;
    btTransform restPose_ = btTransform::getIdentity(); // near which it has been since it was last seen to move
    btVector3 half_;                                    // of its box, in its own frame
    float radius_ = 0;
    std::unique_ptr<btConvexShape> shape_;
    BodyRecord record_;
};

// --- What explosions share

inline constexpr float kLift = 0.5f;                  // added to the y of a jointed body's direction
inline constexpr float kNoDirection = 1.4210855e-14f; // a squared length

inline void WakeIfSleeping(btRigidBody &body) {
    if (body.getActivationState() == ISLAND_SLEEPING) body.activate();
}

} // namespace kivo::collision
