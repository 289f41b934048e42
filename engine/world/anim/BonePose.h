#pragma once

#include "engine/world/anim/DynamicBone.h"
#include "engine/world/anim/IkChain.h"
#include "engine/world/anim/Rig.h"

#include <bitset>

namespace kivo::world {

// The bones of one model: a pose, what scripts and physics have changed on top of it, and the matrices that both give
// in the model's space. Whoever animates the model derives from it, writes the pose and shows it. It always has a rig,
// which may have no bones. Main thread only; a steady frame allocates nothing.
//
// Bones that are not there give null, 0 or false, and change nothing.
class BonePose {
public:
    static constexpr uint8_t kLockX = 1, kLockY = 2, kLockZ = 4;

    const Rig &GetRig() const { return *rig_; }
    uint32_t GetBoneCount() const { return uint32_t(matrices_.size()); }

    // Letter case does not count. kNoBone when there is none.
    uint8_t FindBone(std::string_view name) const;
    const char *GetBoneName(uint32_t bone) const;
    // For this model alone. Its meshes and animations go on knowing the bone as they did.
    void SetBoneName(uint32_t bone, std::string_view name);

    // --- Matrices, in the model's space. They are composed when somebody asks: one alone costs only its ancestors

    std::span<const math3d::Matrix> GetBoneMatrices() const;
    math3d::Matrix GetBoneMatrix(uint8_t bone) const;
    // For the vertex shader; mostly without the matrices. Hot.
    void FillPalette(std::span<PaletteBone> palette, std::span<const PaletteSlot> slots);
    // From the bind pose into that; made at the first call after a change.
    std::span<const math3d::Matrix> GetSkinMatrices();
    // Changes whenever the matrices do. No two models ever have the same.
    uint32_t GetPoseVersion() const { return poseVersion_; }
    // Around the bones' origins, and a tenth more.
    void GetBounds(math3d::Vector3 &center, math3d::Vector3 &half) const;
    // In the parent's space: as physics has placed it, as it has been changed by hand since the last update, or else as
    // the animation has it.
    std::optional<TransInfo> GetBonePrs(uint32_t bone) const;

    // --- Changes by hand

    // Both last until the pose is next shown. What is null stays.
    void SetBonePrs(uint32_t bone, float weight, const math3d::Vector3 *position, const math3d::Quaternion *rotation,
                    const math3d::Vector3 *scale);
    void SetBoneMatrix(uint32_t bone, const math3d::Matrix &matrix);
    // Back to the bind pose: all, or those that are not disconnected.
    void ResetBones(bool exceptDisconnected = false);
    // Its matrix is left to somebody else, and so are its descendants', unless those are kept.
    void SetBoneDisconnected(uint32_t bone, bool disconnected);
    bool IsBoneDisconnected(uint32_t bone) const; // never bone 0
    void SetKeepDisconnectedChildren(bool keep) { keepsDisconnectedChildren_ = keep; }
    // After physics has set the matrices of disconnected bones. Dynamic bones take no step.
    void ComposeConnectedBones();
    // After physics has let go, or has set matrices since. What others change from here on is no part of that pose.
    void KeepPlacedPose() {
        placedPose_.clear();
        GetUnchangedPose();
    }
    // As far from the bind pose as the other's bones of the same names; one that it lacks goes with its parent. Until
    // the pose is next shown.
    void StandAs(const BonePose &other);
    // Those axes of its position stay as in the reference pose.
    void LockBone(uint32_t bone, uint32_t axes);

    void SetIk(std::span<const IKBone> joints, const math3d::Vector3 &endOffset, int passes,
               std::optional<float> nearEnough);
    void SetIkTarget(const math3d::Vector3 &target);
    void StopIk();
    // Not for a root.
    void SetDynamicBone(uint32_t bone, const DynamicBoneParams &params);
    // Those keep places in the world's space.
    void MoveWithScene(const math3d::Vector3 &offset);

protected:
    // A frame's, which dynamic bones take: the model's place after so much time.
    struct FrameStep {
        const math3d::Matrix &world;
        float seconds;
    };

    BonePose();
    BonePose(const BonePose &) = delete;
    ~BonePose();

    static const std::shared_ptr<const Rig> &GetEmptyRig();
    // It starts in the bind pose, or bones keep their places and states by name. Gives the former rig.
    std::shared_ptr<const Rig> ChangeRig(std::shared_ptr<const Rig> rig, bool keepsStates);

    // Of all bones, in their parents' space, without what the IK chain has turned. To be shown after it has been
    // written.
    std::span<TransInfo> EditPose() {
        UndoIk();
        return pose_;
    }
    std::span<const TransInfo> GetPose() const { return pose_; }
    // The IK chain reaches from there for its target.
    void SolveIk();
    // Without changes by hand. Without a step dynamic bones stay as they are.
    void ShowPose(const FrameStep *step);
    // Under what has been changed by hand since the last update. Dynamic bones stay as they are.
    void ShowPoseUnderChanges();
    // The same with those changes.
    void TakeStep(const FrameStep &step) { Compose(rig_->GetOrder(), &step); }
    // Whether something has been changed by hand since the last call. Once in each update.
    bool TakeChanges() {
        changedBones_.reset();
        placedBones_.reset();
        return std::exchange(isChanged_, false);
    }
    // Physics does away with a piece by putting it as far off as a number goes.
    static bool HasVanished(const math3d::Vector3 &place) { return !std::isfinite(place.Length()); }
    // The bones still lie as physics has left them.
    bool IsPlacedFromOutside() const { return isPlacedFromOutside_; }
    // Without what has been changed by hand: as physics has left the bones, or else as the animation has them.
    const std::vector<TransInfo> &GetUnchangedPose() const;
    // One bone's matrix, had the bones that pose.
    math3d::Matrix ComposeBone(uint8_t bone, std::span<const TransInfo> pose) const;

private:
    // What is special about a bone; most have nothing.
    struct BoneState {
        bool isDisconnected = false;
        uint8_t lockedAxes = 0;
        std::unique_ptr<DynamicBone> dynamic;
        std::string name; // in lower case; empty for the skeleton's
    };

    TransInfo GetLocal(uint8_t bone, std::span<const TransInfo> pose) const;
    // All bones, or some over the matrices that the others have.
    void Compose(std::span<const uint8_t> bones, const FrameStep *step);
    void UndoIk();
    static uint32_t MakeVersion();
    void ForgetChanges();
    // Of the rig's bones, which lie there.
    void StandAs(const Rig &rig, std::span<const math3d::Matrix> places);
    // What Compose has left for later.
    void ComposePose() const;
    void PlaceMatrices(std::span<const uint8_t> bones, std::span<const TransInfo> pose) const;
    void OnMatricesSet();
    // To be changed. Matrices that wait are composed as it was.
    BoneState &GetBoneState(uint32_t bone);

    std::shared_ptr<const Rig> rig_;
    std::vector<TransInfo> pose_;
    std::vector<TransInfo> changedPose_;        // counts while it is not empty
    mutable std::vector<TransInfo> placedPose_; // as physics has left it, once it has let go or somebody has asked
    std::bitset<Rig::kMostBones> changedBones_; // since the last update
    std::bitset<Rig::kMostBones> placedBones_;  // the same of those whose matrices have been set
    mutable std::vector<math3d::Matrix> matrices_;
    std::vector<math3d::Matrix> skinMatrices_;
    uint32_t poseVersion_ = MakeVersion(), skinVersion_ = 0;
    mutable bool isDue_ = false; // the matrices are still to be composed, from pose_ alone
    bool isChanged_ = false;
    bool keepsDisconnectedChildren_ = false;
    bool isPlacedFromOutside_ = false;
    std::vector<BoneState> boneStates_; // empty until one is special
    std::unique_ptr<IkChain> ik_;
};

} // namespace kivo::world
