#pragma once

#include "engine/world/anim/DynamicBone.h"
#include "engine/world/anim/IkChain.h"
#include "engine/world/anim/Rig.h"

#include <bitset>
#include <utility>

namespace kivo::world {

// The bones of one model: a pose, the changes that scripts and physics have made to it, and the resulting matrices in
// the model's space. Derive from this class to animate a model: write the pose, and then show it. There is always a
// rig, which may have no bones. Main thread only. Normally, a frame allocates no memory.
//
// If a bone does not exist, functions return null, 0, or false, and change nothing.
class BonePose {
public:
    static constexpr uint8_t kLockX = 1, kLockY = 2, kLockZ = 4;

    const Rig &GetRig() const { return *rig_; }
    uint32_t GetBoneCount() const { return uint32_t(matrices_.size()); }

    // Not case-sensitive. Returns kNoBone if there is no such bone.
    uint8_t FindBone(std::string_view name) const;
    const char *GetBoneName(uint32_t bone) const;
    // Renames the bone for this model only. Its meshes and animations still use the old name.
    void SetBoneName(uint32_t bone, std::string_view name);

    // --- Matrices in the model's space. They are computed on demand; for a single one, only its ancestors are needed

    std::span<const math3d::Matrix> GetBoneMatrices() const;
    math3d::Matrix GetBoneMatrix(uint8_t bone) const;
    // For the vertex shader. Usually does not need the matrices. Hot path.
    void FillPalette(std::span<PaletteBone> palette, std::span<const PaletteSlot> slots);
    // The matrices from the bind pose to the current pose. Computed at the first call after a change.
    std::span<const math3d::Matrix> GetSkinMatrices();
    // Changes whenever the matrices change. Two models never have the same version.
    uint32_t GetPoseVersion() const { return poseVersion_; }
    // The box around the origins of all bones, with a margin of a tenth.
    void GetBounds(math3d::Vector3 &center, math3d::Vector3 &half) const;
    // Returns the transform relative to the parent: as it has been changed manually since the last update, as physics
    // has set it, or otherwise as in the animation.
    std::optional<TransInfo> GetBonePrs(uint32_t bone) const;

    // --- Manual changes

    // Both apply until the next pose is shown. Components that are null stay unchanged.
    void SetBonePrs(uint32_t bone, float weight, const math3d::Vector3 *position, const math3d::Quaternion *rotation,
                    const math3d::Vector3 *scale);
    void SetBoneMatrix(uint32_t bone, const math3d::Matrix &matrix);
    // Moves all bones to the bind pose, or only those that are not disconnected.
    void ResetBones(bool exceptDisconnected = false);
    // A disconnected bone ignores the pose, so that its matrix can be set from outside. Its descendants do the same,
    // unless SetKeepDisconnectedChildren is on.
    void SetBoneDisconnected(uint32_t bone, bool disconnected);
    bool IsBoneDisconnected(uint32_t bone) const; // always false for bone 0
    void SetKeepDisconnectedChildren(bool keep) { keepsDisconnectedChildren_ = keep; }
    // Call after physics has set the matrices of disconnected bones. Dynamic bones do not advance.
    void ComposeConnectedBones();
    // Call after physics has released the bones, or has set matrices since then. Later changes by others do not become
    // part of that pose.
    void KeepPlacedPose() {
        placedPose_.clear();
        GetUnchangedPose();
    }
    // Moves the bones as far from the bind pose as the other model's bones of the same names. Bones that the other
    // model does not have follow their parents. Applies until the next pose is shown.
    void RetargetPose(const BonePose &other);
    // `axes` has bits of kLockX, kLockY, and kLockZ. The bone's position on these axes stays as in the reference pose.
    void LockBone(uint32_t bone, uint32_t axes);

    void SetIk(std::span<const IKBone> joints, const math3d::Vector3 &endOffset, int passes,
               std::optional<float> nearEnough);
    void SetIkTarget(const math3d::Vector3 &target);
    void StopIk();
    // Has no effect on root bones.
    void SetDynamicBone(uint32_t bone, const DynamicBoneParams &params);
    // Call when the whole scene has moved, because dynamic bones store positions in world space.
    void MoveWithScene(const math3d::Vector3 &offset);

protected:
    // The data of one frame for dynamic bones: the new world matrix of the model, and the duration.
    struct FrameStep {
        const math3d::Matrix &world;
        float seconds;
    };

    BonePose();
    BonePose(const BonePose &) = delete;
    ~BonePose();

    static const std::shared_ptr<const Rig> &GetEmptyRig();
    // The new rig starts in the bind pose. With `keepsStates`, bones of the same names keep their transforms and
    // states. Returns the old rig.
    std::shared_ptr<const Rig> ChangeRig(std::shared_ptr<const Rig> rig, bool keepsStates);

    // The transforms of all bones relative to their parents, without the rotations of the IK chain. Show the pose after
    // you have written it.
    std::span<TransInfo> EditPose() {
        UndoIk();
        return pose_;
    }
    std::span<const TransInfo> GetPose() const { return pose_; }
    // Turns the bones of the IK chain towards its target.
    void SolveIk();
    // Shows the pose without manual changes. If `step` is null, dynamic bones do not advance.
    void ShowPose(const FrameStep *step);
    // Shows the pose, but keeps the manual changes since the last update. Dynamic bones do not advance.
    void ShowPoseWithChanges();
    // Shows the current pose with the manual changes since the last update. Dynamic bones advance by one step.
    void TakeStep(const FrameStep &step) { Compose(rig_->GetOrder(), &step); }
    // Returns true if there were manual changes since the last call. Call once in each update.
    bool TakeChanges() {
        changedBones_.reset();
        placedBones_.reset();
        return std::exchange(isChanged_, false);
    }
    // Physics removes a part of a body by moving it as far away as possible.
    static bool HasVanished(const math3d::Vector3 &position) { return !std::isfinite(position.Length()); }
    // True while the bones are where physics has left them.
    bool IsSetByPhysics() const { return isSetByPhysics_; }
    // The pose without manual changes: as physics has left the bones, or otherwise as in the animation.
    const std::vector<TransInfo> &GetUnchangedPose() const;
    // Returns the matrix that a bone would have in this pose.
    math3d::Matrix ComposeBone(uint8_t bone, std::span<const TransInfo> pose) const;

private:
    // Special properties of a bone. Most bones have none.
    struct BoneState {
        bool isDisconnected = false;
        uint8_t lockedAxes = 0;
        std::unique_ptr<DynamicBone> dynamic;
        std::string name; // in lower case; empty: the name in the skeleton
    };

    TransInfo GetLocal(uint8_t bone, std::span<const TransInfo> pose) const;
    // Computes the matrices of all bones, or of some bones, based on the current matrices of the others.
    void Compose(std::span<const uint8_t> bones, const FrameStep *step);
    void UndoIk();
    static uint32_t MakeVersion();
    void ClearChanges();
    // The same for the bones of `rig`, whose matrices are `places`.
    void RetargetPose(const Rig &rig, std::span<const math3d::Matrix> places);
    // Computes the matrices that Compose has postponed.
    void ComposePose() const;
    void PlaceMatrices(std::span<const uint8_t> bones, std::span<const TransInfo> pose) const;
    void OnMatricesSet();
    // Call before you change a state. Computes postponed matrices first, while the old state still applies.
    BoneState &GetBoneState(uint32_t bone);

    std::shared_ptr<const Rig> rig_;
    std::vector<TransInfo> pose_;
    std::vector<TransInfo> changedPose_;        // with manual changes; only valid if it is not empty
    mutable std::vector<TransInfo> placedPose_; // as physics has left it; filled on release or on demand
    std::bitset<Rig::kMaxBones> changedBones_;  // by SetBonePrs since the last update
    std::bitset<Rig::kMaxBones> placedBones_;   // by SetBoneMatrix since the last update
    mutable std::vector<math3d::Matrix> matrices_;
    std::vector<math3d::Matrix> skinMatrices_;
    uint32_t poseVersion_ = MakeVersion(), skinVersion_ = 0;
    mutable bool isDue_ = false; // the matrices still have to be computed, from pose_ alone
    bool isChanged_ = false;
    bool keepsDisconnectedChildren_ = false;
    bool isSetByPhysics_ = false;
    std::vector<BoneState> boneStates_; // empty until a bone has special properties
    std::unique_ptr<IkChain> ik_;
};

} // namespace kivo::world
