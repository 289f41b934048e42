#pragma once

#include "engine/collision/PhysicsSpace.h"
#include "engine/collision/objects/BoneMotionState.h"
#include "engine/collision/objects/ColUserData.h"
#include "engine/collision/ragdoll/RagdollConstructInfo.h"
#include "engine/world/mesh/MeshArrays.h"

#include <BulletDynamics/Dynamics/btRigidBody.h>

class btConvexShape;
class btDispatcher;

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

    // Also one that has been put to rest.
    void Wake();
    bool IsFrozen() const { return getActivationState() == DISABLE_SIMULATION; }

    // --- Its rest. Times are the scene's simulated ones, in milliseconds

    // Each part that touches a slow body which is not its own ragdoll's is supported by it. Hot.
    static void FindSupport(btDispatcher &dispatcher, double now);
    // It lies on something or hangs from it, by itself or by what is joined to it.
    void SetSupported(double when) { supportedAt_ = std::max(supportedAt_, when); }
    double GetSupportTime() const { return supportedAt_; }
    bool IsSupported(double now) const;
    // It has been moved, and that is no unrest.
    void MoveRest(const btVector3 &step) { restAnchor_ += step; }
    // True when it has been supported and within the distance for a second.
    bool IsDueToRest(double now, float distance);

private:
    ColUserData userData_{ColKind::RagdollPart};
    Ragdoll &ragdoll_;
    BoneMotionState state_;
    btTransform offset_, inverseOffset_;
    Vector3 frameScale_ = {1, 1, 1};
    uint8_t bone_;
    double restStart_ = -1;
    double supportedAt_ = -1;
    btVector3 restAnchor_{0, 0, 0};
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
