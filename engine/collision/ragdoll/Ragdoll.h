#pragma once

#include "engine/collision/ragdoll/RagdollPart.h"
#include "engine/collision/ragdoll/RagdollRecorder.h"
#include "engine/collision/scene/ModelPhysicsActor.h"
#include "engine/world/model/IPhysicsBones.h"

class btGeneric6DofConstraint;

namespace kivo::collision {

// Creation and updates are in Ragdoll.cpp; pins, forces, and the recorder are in RagdollActions.cpp.
class Ragdoll final : public ModelPhysicsActor<IRagdoll> {
public:
    // Logs an error and returns null if a body cannot be created. Leaves out joints that cannot be created.
    static Ragdoll *Create(world::IModel &model, const RagdollConstructInfo &info);

    // --- Called by the scene's physics step, in this order. They do not touch nodes and bones

    void BeforeCommands();
    void ExplodeSync(const Vector3 &center, float radius, float impulse);
    // Whether this ragdoll's own Explode has run earlier in this step.
    bool HasJustExploded() const { return hasJustExploded_; }
    bool RunRecorder(float seconds);
    void UpdateBounds();
    // Whether it hangs from a static body or a pin, so that it may swing.
    bool IsHanging() const { return hasStaticPart_ || !pins_.empty(); }
    float GetGravityScale() const { return gravityScale_; }

    // Called after the step, on the main thread.
    void PostStepUpdate();

    // --- IRagdoll

    void SyncToModel() override;
    void PlayActiveSound() override;
    void ScaleLinearVelocity(const Vector3 &factors) override;
    void ResetToBones() override;
    void ClearBoneMatrices() override;
    int AddBoneConstraint(int bone, const Matrix &transform, const Vector3 &angularLower,
                          const Vector3 &angularUpper) override;
    int AddBoneConstraint(int bone, const Vector3 &position) override;
    bool RemoveBoneConstraint(int index) override;
    bool SetBoneConstraintTarget(int index, const Matrix &target) override;
    void ApplyLinearVelocity(const Vector3 &velocity) override;
    void ApplyImpulse(const Vector3 &impulse) override;
    void Explode(const Vector3 &center, float radius, float impulse) override;
    void SetGravityScale(float scale) override;
    void SetDamping(float linear, float angular) override;
    Vector3 GetCenterOfMass() const override;
    void StartRecord(float seconds) override;
    void Rewind() override;
    void StopRecorder() override;
    void ReloadSounds(const utils::XmlDoc &element) override;

private:
    using Parts = std::vector<std::unique_ptr<RagdollPart>>;

    explicit Ragdoll(world::IModel &model);
    ~Ragdoll() override;

    bool AddPart(BodyRecord record);
    bool AddJoint(const ConstraintRecord &record);
    void Rescale();
    // The current world transform of the part's bone, or of the node.
    Matrix GetModelFrame(const RagdollPart &part) const;
    bool PlaceOnBones();

    void OnUnbind() override;
    void MoveWithScene(const Vector3 &offset) override;
    void Activate() override;
    void Deactivate() override;

    // Waits for a running physics step. For the main thread.
    const Parts &WaitForParts() const;
    void FollowPin(const btVector3 &step);
    void CheckStucking();
    bool IsHeldFast(const RagdollPart &part) const;
    void QueueRecorder();

    Parts parts_;
    std::vector<std::unique_ptr<btTypedConstraint>> joints_;
    std::vector<ConstraintRecord> jointRecords_; // one for each joint
    std::vector<std::unique_ptr<btGeneric6DofConstraint>> pins_;
    std::vector<world::IPhysicsBones::Pose> bonePoses_; // a member only to reuse its memory
    RagdollRecorder recorder_;
    std::string activeSound_;
    float builtScale_ = 1, gravityScale_ = 1;
    bool hasStaticPart_ = false;
    bool isStuckCheckPending_ = false;
    bool hasJustExploded_ = false;
    bool isRecorderQueued_ = false;
};

} // namespace kivo::collision
