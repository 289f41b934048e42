#pragma once

#include "engine/collision/ragdoll/RagdollPart.h"
#include "engine/collision/ragdoll/RagdollRecorder.h"
#include "engine/collision/scene/ModelGuest.h"
#include "engine/world/model/IPhysicsBones.h"

class btGeneric6DofConstraint;

namespace kivo::collision {

// Its building and its frame are in Ragdoll.cpp, what is done to it in RagdollActions.cpp.
class Ragdoll final : public ModelGuest<IRagdoll> {
public:
    // Null, with an error line, for a body that cannot be built; a joint that cannot is left out.
    static Ragdoll *Create(world::IModel &model, const RagdollConstructInfo &info);

    // --- For its scene's step, in this order. They touch nothing of the world's

    void BeforeCommands();
    void ExplodeSync(const Vector3 &center, float radius, float impulse);
    // Earlier in this step, by itself.
    bool HasJustExploded() const { return hasJustExploded_; }
    bool RunRecorder(float seconds);
    void UpdateBounds();
    // By a static body or by a pin, so that it may swing.
    bool IsHeld() const { return hasStaticPart_ || !pins_.empty(); }
    float GetGravityScale() const { return gravityScale_; }

    // Then, on the main thread.
    void PostStepUpdate();

    // --- IRagdoll

    void SyncToModel() override;
    void PlayActiveSound() override;
    void ScaleLinearVelocity(const Vector3 &factors) override;
    void ResetToBones() override;
    void ClearBoneMatrices() override;
    int AddBoneConstraint(int bone, const Matrix &place, const Vector3 &angularLower,
                          const Vector3 &angularUpper) override;
    int AddBoneConstraint(int bone, const Vector3 &place) override;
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
    // Of its bone or node, in the world, now.
    Matrix GetModelFrame(const RagdollPart &part) const;
    bool PlaceOnBones();

    void OnUnbind() override;
    void MoveWithScene(const Vector3 &offset) override;
    void Activate() override;
    void Deactivate() override;

    // For the main thread: waits for a step that runs.
    const Parts &JoinParts() const;
    void CheckStucking();
    bool IsHeldFast(const RagdollPart &part) const;
    void QueueRecorder();

    Parts parts_;
    std::vector<std::unique_ptr<btTypedConstraint>> joints_;
    std::vector<ConstraintRecord> jointRecords_; // one for each
    std::vector<std::unique_ptr<btGeneric6DofConstraint>> pins_;
    std::vector<world::IPhysicsBones::Pose> bonePoses_; // only for its room
    RagdollRecorder recorder_;
    std::string activeSound_;
    float builtScale_ = 1, gravityScale_ = 1;
    bool hasStaticPart_ = false;
    bool isStuckCheckPending_ = false;
    bool hasJustExploded_ = false;
    bool isRecorderQueued_ = false;
};

} // namespace kivo::collision
