#pragma once

#include "engine/world/anim/BonePose.h"
#include "engine/world/anim/SkelPlayState.h"

namespace kivo::world {

// The player of one model's skeleton. Once a frame it advances its clocks, and samples and blends what plays into its
// pose. Its model owns it. Animations that are not there give null, 0 or false, and change nothing.
class SkeletalAnim : public BonePose {
public:
    static constexpr float kMostRate = 20;

    SkeletalAnim();
    virtual ~SkeletalAnim();

    // It starts in the bind pose. With the same animations as before it plays on, and bones keep their states by name.
    void SetRig(std::shared_ptr<const Rig> rig);
    // Back to the empty rig; lets go of the animation files.
    void Clear();

    // --- The frame

    // Without `withPose` only time passes. The matrix is the model's, for dynamic bones.
    void Tick(bool withPose, const math3d::Matrix &world);
    // For who is seen again: the pose that the clocks have come to. No time passes. False when he has it already.
    virtual bool CatchUp();
    // For who has come to his pose by other means than this player: no fade goes on, no pose is due, and the next play
    // fades from there.
    void KeepPose() {
        transitLeft_ = 0;
        isPoseDue_ = false;
        hasPose_ = true;
    }
    // Those of the last Tick, until the next or until something is played.
    std::span<const AnimEventRecord> GetEvents() const { return events_; }
    // Its clip plays, or one that is laid over it, or it still fades. What has ended holds its last pose meanwhile.
    bool IsMoving() const { return current_.IsMoving() || (!current_.isStopped && transitLeft_ > 0); }
    // The pose is older than the clocks: nobody has asked for a new one, or its keys have not come yet.
    bool IsPoseDue() const { return isPoseDue_; }
    // The current animation has ended or completed a loop, and nobody has taken note.
    bool IsEndPending() const { return isEndPending_; }
    void AcknowledgeEnd() { isEndPending_ = false; }

    // --- Playing: SkeletalAnimPlay.cpp. A negative rate plays backwards. False when there is no such animation, and
    // nothing changes

    // kNoAnim plays the current one again.
    bool PlayAnimation(AnimIndex anim, const PlayOptions &options = {});
    // Once through; layers that still play stay.
    bool PlaySegment(std::string_view name, AnimTransit transition = {}, float rate = 1);
    bool PlayRequests(std::span<const AnimPlayRequest> requests, AnimTransit transition = {}, float rate = 1);
    bool PlayGroup(std::string_view name, AnimTransit transition = {}, float rate = 1);
    // All of it, as it stands.
    void Stop();
    // Of the layer that plays the animation, or else of the current one. It ends a transition, and shows at once.
    void SetTime(float milliseconds, AnimIndex anim = kNoAnim);
    // Grows with each play that does not merely go on with a fade.
    uint32_t GetPlayCount() const { return playCount_; }
    // Grows whenever the current animation begins anew.
    uint32_t GetStartCount() const { return startCount_; }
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

    AnimIndex GetCurrentAnim() const { return GetRig().GetGlobalIndex(current_.main.place); }
    const SkelPlayState &GetCurrentState() const { return current_.main; }
    // What is laid over that. Who has ended and let go is not among them any more.
    std::span<const SkelPlayState> GetLayers() const { return current_.layers; }
    // The current one, also for kNoAnim, or else the layer that plays it.
    const SkelPlayState *FindState(AnimIndex anim) const;
    // kNoAnim is the current one.
    const SkelAnimation *GetAnim(AnimIndex anim) const;
    // Both look in the current animation's file first.
    AnimGroup *FindAnimGroup(std::string_view name, uint16_t *set = nullptr) const;
    const AnimSeq *FindAnimSeq(std::string_view name, uint16_t *set = nullptr) const;
    // What the last play has come to; the time is what is left of it.
    AnimTransit GetRunningTransition() const { return {transitLeft_, transitType_}; }

    // In the model's space, as it would be at that time of the current animation. The play is not disturbed.
    math3d::Matrix GetBoneMatrixAt(uint8_t bone, float milliseconds);
    // In the parent's space, from any animation. Nothing when it does not drive the bone or its keys have not come.
    std::optional<TransInfo> SampleBoneAt(AnimIndex anim, uint32_t bone, float milliseconds, bool async);

    // --- For whoever plays states of its own, as the nodes of an animation graph do. All hot

    // Keeps the keys in memory, or asks for them. To be called in every frame in which the state plays.
    void TouchAnim(AnimPlace place, bool async = true) const;
    // Writes the bones that it drives at its clock's time; false, and none, while its keys are not there.
    bool SampleState(SkelPlayState &state, std::span<TransInfo> pose) const;
    // Those that the last step of its clock has passed.
    void QueueEvents(const SkelPlayState &state, const utils::PlayClock &before);
    void ClearEvents() {
        events_.clear();
        areEventsNew_ = false;
    }

protected:
    // Of this player's time.
    FrameStep GetFrameStep(const math3d::Matrix &world) const { return {world, GetFrameTime() / 1000}; }

private:
    // All that one call has started.
    struct Play {
        SkelPlayState main;
        std::vector<SkelPlayState> layers;
        int additiveType = 0;
        const std::vector<TransInfo> *additiveDelta = nullptr; // one of additiveDeltas_
        bool isStopped = false;

        bool IsMoving() const {
            const auto moves = [&](const SkelPlayState &layer) { return layer.clock.IsPlaying() || LetsGo(layer); };
            return !isStopped && (main.clock.IsPlaying() || std::ranges::any_of(layers, moves));
        }
        // Of a layer that has ended. It is held once the main clip has ended, too; over a pose, only another pose is.
        bool LetsGo(const SkelPlayState &layer) const {
            return main.clock.IsPlaying() || (main.isPose && !layer.isPose);
        }
        bool IsAlike(const Play &other) const {
            return additiveType == other.additiveType && additiveDelta == other.additiveDelta;
        }
    };

    // What becomes of one state of a play.
    struct Part {
        AnimPlace place;
        float startTime = 0;
        bool loop = false;
        float rate = 1, weight = 1;
        int32_t priority = 0;
        const AnimSegment *segment = nullptr; // to which it is confined
    };

    float GetFrameTime() const;
    void TouchAnims(const Play &play) const;
    void Advance();
    bool Step(SkelPlayState &state) const;
    void StepCurrent();
    void AdvanceLayers(Play &play);
    bool Evaluate(Play &play, std::span<TransInfo> pose);
    void BlendLayers(Play &play, std::span<TransInfo> pose);
    bool MakePose();
    void CrossFade(std::span<TransInfo> pose) const;

    void BeginPlay();
    void Start(SkelPlayState &state, const Part &part);
    void SetSpeedFactor(SkelPlayState &state, float rate);
    void SetupTransition(AnimTransit asked, bool isGroup = false);
    void FadeFromDrawnPose();
    bool GoOnFading(AnimTransit asked, std::span<const Part> parts);
    bool PlayAlone(AnimPlace place, const PlayOptions &options, int additiveType, const std::vector<TransInfo> *delta);
    bool PlayAdditiveGroup(const AnimGroup &group, uint16_t set, AnimTransit transition, float rate);
    const AnimSegment *FindAnimSegment(std::string_view name, uint16_t *set) const;

    Play current_, previous_;
    // While one fades into the other, for their mixture is no pose to go on from.
    std::vector<TransInfo> currentPose_, previousPose_;
    std::vector<AnimEventRecord> events_;
    bool areEventsNew_ = false; // passed by the play itself, for the next Tick to tell
    uint32_t playCount_ = 0, startCount_ = 0;
    uint32_t stepCount_ = 0; // of clips

    float rate_ = 1, pace_ = 1;
    TransitType transitType_ = TransitType::None;
    float transitLength_ = 0, transitLeft_ = 0;
    bool isFading_ = false; // until the pose has been made that follows the transition's end
    bool isPoseDue_ = false;
    bool hasPose_ = false; // from which a play may fade
    bool isEndPending_ = false, isEndOfLoopTold_ = false;

    std::map<AnimIndex, float> animRates_;
    std::map<std::string, std::vector<TransInfo>> additiveDeltas_; // by group
};

} // namespace kivo::world
