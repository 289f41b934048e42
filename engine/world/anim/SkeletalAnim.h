#pragma once

#include "engine/world/anim/DynamicBone.h"
#include "engine/world/anim/IkChain.h"
#include "engine/world/anim/Rig.h"
#include "engine/world/anim/SkelPlayState.h"

namespace kivo::world {

// The player of one model's skeleton. Once a frame it advances its clocks, samples and blends what plays into a pose,
// lets the bone controllers change that, and composes the bones' matrices in the model's space. Its model owns it. It
// always has a rig, which may have no bones and no animations. Main thread only; a steady frame allocates nothing.
//
// Bones and animations that are not there give null, 0 or false, and change nothing.
class SkeletalAnim {
public:
    static constexpr float kMostRate = 20;
    static constexpr uint8_t kLockX = 1, kLockY = 2, kLockZ = 4;

    SkeletalAnim();
    SkeletalAnim(const SkeletalAnim &) = delete;
    ~SkeletalAnim();

    // It starts in the bind pose. With the same animations as before it plays on, and bones keep their states by name.
    void SetRig(std::shared_ptr<const Rig> rig);
    // Back to the empty rig; lets go of the animation files.
    void Clear();
    const Rig &GetRig() const { return *rig_; }
    uint32_t GetBoneCount() const { return uint32_t(matrices_.size()); }

    // --- The frame: SkeletalAnimUpdate.cpp

    // Without `withPose` only time passes. The matrix is the model's, for dynamic bones.
    void Tick(bool withPose, const math3d::Matrix &world);
    // Those of the last Tick, until the next or until something is played.
    std::span<const AnimEventRecord> GetEvents() const { return events_; }
    // Its keys have not come yet, and the pose is still the old one.
    bool IsWaitingForKeys() const { return isNotReady_; }
    // The current animation has ended or completed a loop, and nobody has taken note.
    bool IsEndPending() const { return isEndPending_; }
    void AcknowledgeEnd() { isEndPending_ = false; }

    // --- Playing: SkeletalAnimPlay.cpp. False when there is no such animation, and nothing changes

    // kNoAnim plays the current one again.
    bool PlayAnimation(AnimIndex anim, const PlayOptions &options = {});
    // Once through; the layers stay.
    bool PlaySegment(std::string_view name, AnimTransit transition = {}, float rate = 1);
    bool PlayRequests(std::span<const AnimPlayRequest> requests, AnimTransit transition = {}, float rate = 1);
    bool PlayGroup(std::string_view name, AnimTransit transition = {}, float rate = 1);
    void Stop() { current_.main.clock.Stop(); }
    // Of the current animation. It ends a transition, and shows at once.
    void SetTime(float milliseconds);
    // For what is played from now on.
    void SetReverse(bool reverse) { isReverse_ = reverse; }
    bool IsReverse() const { return isReverse_; }
    // With kNoAnim the player's own, by which all others are multiplied. Rates of 0 and below are ignored.
    void SetAnimRate(float rate, AnimIndex anim = kNoAnim);
    float GetAnimRate(AnimIndex anim = kNoAnim) const;
    // How fast time itself passes for this player; at 0 it stands still.
    void SetPace(float pace) { pace_ = pace; }
    float GetPace() const { return pace_; }
    // By which the state's clock runs.
    float GetSpeed(const SkelPlayState &state) const { return state.speedFactor * rate_ * pace_; }
    // Of the current animation.
    void SetAnimLoop(bool loop) { current_.main.clock.loop = loop; }

    AnimIndex GetCurrentAnim() const { return rig_->GetGlobalIndex(current_.main.place); }
    const SkelPlayState &GetCurrentState() const { return current_.main; }
    // The current one, also for kNoAnim, or else the layer that plays it.
    const SkelPlayState *FindState(AnimIndex anim) const;
    // kNoAnim is the current one.
    const SkelAnimation *GetAnim(AnimIndex anim) const;
    // Both look in the current animation's file first.
    AnimGroup *FindAnimGroup(std::string_view name, uint16_t *set = nullptr) const;
    const AnimSeq *FindAnimSeq(std::string_view name, uint16_t *set = nullptr) const;
    // What the last play has come to; the time is what is left of it.
    AnimTransit GetRunningTransition() const { return {transitLeft_, transitType_}; }

    // --- Bones: SkeletalAnim.cpp

    // Letter case does not count. kNoBone when there is none.
    uint8_t FindBone(std::string_view name) const;
    const char *GetBoneName(uint32_t bone) const;
    // For this model alone. Its meshes and animations go on knowing the bone as they did.
    void SetBoneName(uint32_t bone, std::string_view name);

    // In the model's space. They are composed when somebody asks: one alone costs only its ancestors.
    std::span<const math3d::Matrix> GetBoneMatrices() const;
    math3d::Matrix GetBoneMatrix(uint8_t bone) const;
    // For the vertex shader; mostly without the matrices. Hot.
    void FillPalette(std::span<PaletteBone> palette, std::span<const PaletteSlot> slots);
    // From the bind pose into that; made at the first call after a change.
    std::span<const math3d::Matrix> GetSkinMatrices();
    // Changes whenever the matrices do. No two players ever have the same.
    uint32_t GetPoseVersion() const { return poseVersion_; }
    // Around the bones' origins, and a tenth more.
    void GetBounds(math3d::Vector3 &center, math3d::Vector3 &half) const;
    // In the parent's space.
    std::optional<TransInfo> GetBonePrs(uint32_t bone) const;
    // In the model's space, as it would be at that time of the current animation. The play is not disturbed.
    math3d::Matrix GetBoneMatrixAt(uint8_t bone, float milliseconds);
    // In the parent's space, from any animation. Nothing when it does not drive the bone or its keys have not come.
    std::optional<TransInfo> SampleBoneAt(AnimIndex anim, uint32_t bone, float milliseconds, bool async);

    // Both last until the pose is next composed. What is null stays.
    void SetBonePrs(uint32_t bone, float weight, const math3d::Vector3 *position, const math3d::Quaternion *rotation,
                    const math3d::Vector3 *scale);
    void SetBoneMatrix(uint32_t bone, const math3d::Matrix &matrix);
    // Back to the bind pose: all, or those that are not disconnected.
    void ResetBones(bool exceptDisconnected = false);
    // Its matrix is left to somebody else, and so are its descendants', unless those are kept.
    void SetBoneDisconnected(uint32_t bone, bool disconnected);
    bool IsBoneDisconnected(uint32_t bone) const; // never bone 0
    void SetKeepDisconnectedChildren(bool keep) { keepsDisconnectedChildren_ = keep; }
    // After the matrices of disconnected bones have been set. Dynamic bones take no step.
    void ComposeConnectedBones() { Compose(rig_->GetOrder(), nullptr); }
    // Those axes of its position stay as in the reference pose.
    void LockBone(uint32_t bone, uint32_t axes);

    void SetIk(std::span<const IKBone> joints, const math3d::Vector3 &endOffset);
    void SetIkTarget(const math3d::Vector3 &target);
    void StopIk() { ik_.reset(); }
    // Not for a root.
    void SetDynamicBone(uint32_t bone, const DynamicBoneParams &params);

    // --- For whoever plays states of its own, as the nodes of an animation graph do. All hot

    // Keeps the keys in memory, or asks for them. To be called in every frame in which the state plays.
    void TouchAnim(AnimPlace place, bool async = true) const;
    // Writes the bones that it drives at its clock's time; false, and none, while its keys are not there.
    bool SampleState(SkelPlayState &state, std::span<TransInfo> pose) const;
    // Those that the last step of its clock has passed.
    void QueueEvents(const SkelPlayState &state, const utils::PlayClock &before);
    void ClearEvents() { events_.clear(); }
    // A pose of at least as many bones takes the place of the player's own.
    void SetBasePose(std::span<const TransInfo> pose);
    // Composes the matrices from the pose, and lets dynamic bones take the frame's step.
    void UpdateBoneMatrices(const math3d::Matrix &world);

private:
    // All that one call has started.
    struct Play {
        SkelPlayState main;
        std::vector<SkelPlayState> layers;
        int additiveType = 0;
        const std::vector<TransInfo> *additiveDelta = nullptr; // one of additiveDeltas_
        std::vector<TransInfo> pose;
    };
    // What is special about a bone; most have nothing.
    struct BoneState {
        bool isDisconnected = false;
        uint8_t lockedAxes = 0;
        std::unique_ptr<DynamicBone> dynamic;
        std::string name; // in lower case; empty for the skeleton's
    };

    float GetFrameTime() const;
    bool Step(SkelPlayState &state) const;
    void StepCurrent();
    void AdvanceLayers(Play &play);
    bool Evaluate(Play &play);
    void BlendLayers(Play &play);
    void CrossFade();
    void ShowCurrentPose(const math3d::Matrix &world);

    void BeginPlay();
    void Start(SkelPlayState &state, AnimPlace place, float startTime, bool loop, float rate);
    void SetupTransition(AnimTransit asked, bool isGroup = false);
    bool PlayAlone(AnimPlace place, const PlayOptions &options, int additiveType, const std::vector<TransInfo> *delta);
    bool PlayAdditiveGroup(const AnimGroup &group, uint16_t set, AnimTransit transition, float rate);
    const AnimSegment *FindAnimSegment(std::string_view name, uint16_t *set) const;

    TransInfo GetLocal(uint8_t bone, std::span<const TransInfo> pose) const;
    // All bones, or some over the matrices that the others have. Without `world` dynamic bones stay as they are.
    void Compose(std::span<const uint8_t> bones, const math3d::Matrix *world);
    static uint32_t MakeVersion();
    // What Compose has left for later.
    void ComposePose() const;
    void PlaceMatrices(std::span<const uint8_t> bones, std::span<const TransInfo> pose) const;
    void OnMatricesSet();
    // To be changed. Matrices that wait are composed as it was.
    BoneState &GetBoneState(uint32_t bone);

    std::shared_ptr<const Rig> rig_;
    Play current_, previous_;
    std::vector<TransInfo> overridePose_; // counts while it is not empty
    mutable std::vector<math3d::Matrix> matrices_;
    std::vector<math3d::Matrix> skinMatrices_;
    uint32_t poseVersion_ = MakeVersion(), skinVersion_ = 0;
    mutable bool isDue_ = false;        // the matrices are still to be composed, from current_.pose alone
    std::vector<BoneState> boneStates_; // empty until one is special
    std::vector<AnimEventRecord> events_;

    float rate_ = 1, pace_ = 1;
    TransitType transitType_ = TransitType::None;
    float transitLength_ = 0, transitLeft_ = 0;
    bool isReverse_ = false;
    bool isNotReady_ = false;
    bool isOverridden_ = false;
    bool isEndPending_ = false, isEndOfLoopTold_ = false;
    bool keepsDisconnectedChildren_ = false;

    std::unique_ptr<IkChain> ik_;
    std::map<AnimIndex, float> animRates_;
    std::map<std::string, std::vector<TransInfo>> additiveDeltas_; // by group
};

} // namespace kivo::world
