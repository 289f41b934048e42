#pragma once

#include "engine/world/anim/BonePose.h"
#include "engine/world/anim/SkelPlayState.h"

#include <algorithm>

namespace kivo::world {

// The animation player of one model. In every frame, it advances its clocks, and blends all animations that play into
// its pose. The model owns it. If an animation does not exist, functions return null, 0, or false, and change nothing.
class SkeletalAnim : public BonePose {
public:
    static constexpr float kMaxRate = 20;

    SkeletalAnim();
    virtual ~SkeletalAnim();

    // Starts in the bind pose. If the animation files are still the same, the player continues instead, and bones keep
    // their states by name.
    void SetRig(std::shared_ptr<const Rig> rig);
    // Goes back to the empty rig, and releases the animation files.
    void Clear();

    // --- Every frame

    // Without `withPose`, only the time advances. `world` is the model's matrix, for dynamic bones.
    void Tick(bool withPose, const math3d::Matrix &world);
    // Call when the model becomes visible again. Shows the pose for the current time, without advancing it. Returns
    // false if the pose is already up to date.
    virtual bool RefreshPose();
    // Call when something else has set the pose. Ends a running transition. The next animation blends from the current
    // pose.
    void KeepPose() {
        transitLeft_ = 0;
        isPoseDue_ = false;
        hasPose_ = true;
    }
    // The events of the last Tick. They are valid until the next one, or until something is played.
    std::span<const AnimEventRecord> GetEvents() const { return events_; }
    // True while the current clip or a layer plays, or while a transition is running. Clips that have ended hold their
    // last pose.
    bool IsMoving() const { return current_.IsMoving() || (!current_.isStopped && transitLeft_ > 0); }
    // True if the pose is older than the clocks, because no new pose has been requested, or because keys are not loaded
    // yet.
    bool IsPoseDue() const { return isPoseDue_; }
    // True if the current animation has ended, or has completed a loop in the last step, and AcknowledgeEnd has not
    // been called yet.
    bool IsEndPending() const { return isEndPending_; }
    void AcknowledgeEnd() { isEndPending_ = false; }

    // --- Playing: SkeletalAnimPlay.cpp. A negative rate plays backwards. If an animation does not exist, the functions
    // return false and change nothing

    // kNoAnim plays the current one again.
    bool PlayAnimation(AnimIndex anim, const PlayOptions &options = {});
    // Plays the segment once. Layers that are still playing continue.
    bool PlaySegment(std::string_view name, AnimTransit transition = {}, float rate = 1);
    bool PlayRequests(std::span<const AnimPlayRequest> requests, AnimTransit transition = {}, float rate = 1);
    bool PlayGroup(std::string_view name, AnimTransit transition = {}, float rate = 1);
    // Stops everything in its current pose.
    void Stop();
    // Sets the time of the layer that plays the animation, or otherwise of the current animation. Ends a transition,
    // and shows the new pose immediately.
    void SetTime(float milliseconds, AnimIndex anim = kNoAnim);
    // Increases with each play call, except for those that only continue a running transition.
    uint32_t GetPlayCount() const { return playCount_; }
    // Increases whenever the current animation is started, but not if it only continues.
    uint32_t GetStartCount() const { return startCount_; }
    // kNoAnim stands for the player's own rate, which is multiplied with all others. Rates that are not above 0 are
    // ignored.
    void SetAnimRate(float rate, AnimIndex anim = kNoAnim);
    float GetAnimRate(AnimIndex anim = kNoAnim) const;
    // How fast time passes for this player. 0 pauses it.
    void SetTimeScale(float timeScale) { timeScale_ = timeScale; }
    float GetTimeScale() const { return timeScale_; }
    // The speed of the state's clock.
    float GetSpeed(const SkelPlayState &state) const { return state.speedFactor * rate_ * timeScale_; }
    // Changes the current animation.
    void SetAnimLoop(bool loop) { current_.main.clock.loop = loop; }

    AnimIndex GetCurrentAnim() const { return GetRig().GetGlobalIndex(current_.main.location); }
    const SkelPlayState &GetCurrentState() const { return current_.main; }
    // The animations that play on top of the current one. Those that have ended and faded out are removed.
    std::span<const SkelPlayState> GetLayers() const { return current_.layers; }
    // Returns the state that plays the animation: the current one, or a layer. kNoAnim stands for the current one.
    const SkelPlayState *FindState(AnimIndex anim) const;
    // kNoAnim stands for the current one.
    const SkelAnimation *GetAnim(AnimIndex anim) const;
    // Both search the file of the current animation first.
    AnimGroup *FindAnimGroup(std::string_view name, uint16_t *set = nullptr) const;
    const AnimSeq *FindAnimSeq(std::string_view name, uint16_t *set = nullptr) const;
    // The transition that the last play call has started. The time is what is left of it.
    AnimTransit GetRunningTransition() const { return {transitLeft_, transitType_}; }

    // Returns the matrix in the model's space, as it would be at this time of the current animation. Does not affect
    // what is playing.
    math3d::Matrix GetBoneMatrixAt(uint8_t bone, float milliseconds);
    // Returns the transform relative to the parent, for any animation. Returns nothing if the animation has no track
    // for the bone, or if its keys are not loaded.
    std::optional<TransInfo> SampleBoneAt(AnimIndex anim, uint32_t bone, float milliseconds, bool async);

    // --- For classes that play states of their own, such as the nodes of an animation graph. All of these are on the
    // hot path

    // Keeps the keys in memory, or requests them. Call in every frame in which the state plays.
    void TouchAnim(AnimLocation location, bool async = true) const;
    // Writes the bones that the animation drives, at the time of the state's clock. Returns false and writes nothing if
    // the keys are not loaded.
    bool SampleState(SkelPlayState &state, std::span<TransInfo> pose) const;
    // Adds the events that the last step of the clock has passed.
    void QueueEvents(const SkelPlayState &state, const utils::PlayClock &before);
    void ClearEvents() {
        events_.clear();
        areEventsNew_ = false;
    }

protected:
    // In the time of this player.
    FrameStep GetFrameStep(const math3d::Matrix &world) const { return {world, GetFrameTime() / 1000}; }

private:
    // Everything that one play call has started.
    struct Play {
        SkelPlayState main;
        std::vector<SkelPlayState> layers;
        int additiveType = 0;
        const std::vector<TransInfo> *additiveDelta = nullptr; // one of additiveDeltas_
        bool isStopped = false;

        bool IsMoving() const {
            const auto moves = [&](const SkelPlayState &layer) { return layer.clock.IsPlaying() || FadesOut(layer); };
            return !isStopped && (main.clock.IsPlaying() || std::ranges::any_of(layers, moves));
        }
        // Whether a layer that has ended fades out. It stays if the main clip has ended, too. If the main clip is a
        // single pose, only layers that are poses stay.
        bool FadesOut(const SkelPlayState &layer) const {
            return main.clock.IsPlaying() || (main.isPose && !layer.isPose);
        }
        bool IsAlike(const Play &other) const {
            return additiveType == other.additiveType && additiveDelta == other.additiveDelta;
        }
    };

    // How one state of a play starts.
    struct Part {
        AnimLocation location;
        float startTime = 0;
        bool loop = false;
        float rate = 1, weight = 1;
        int32_t priority = 0;
        const AnimSegment *segment = nullptr; // null, or the part that plays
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
    void SetupTransition(AnimTransit requested, bool isGroup = false);
    void FadeFromDrawnPose();
    bool ContinueTransition(AnimTransit requested, std::span<const Part> parts);
    bool PlayAlone(AnimLocation location, const PlayOptions &options, int additiveType,
                   const std::vector<TransInfo> *delta);
    bool PlayAdditiveGroup(const AnimGroup &group, uint16_t set, AnimTransit transition, float rate);
    const AnimSegment *FindAnimSegment(std::string_view name, uint16_t *set) const;

    Play current_, previous_;
    // The two poses of a transition. They are stored separately, because the blended pose cannot be used for the next
    // frame.
    std::vector<TransInfo> currentPose_, previousPose_;
    std::vector<AnimEventRecord> events_;
    bool areEventsNew_ = false; // they come from the play call, and the next Tick keeps them
    uint32_t playCount_ = 0, startCount_ = 0;
    uint32_t stepCount_ = 0; // of all clips

    float rate_ = 1, timeScale_ = 1;
    TransitType transitType_ = TransitType::None;
    float transitLength_ = 0, transitLeft_ = 0;
    bool isFading_ = false; // until the first pose after the end of the transition
    bool isPoseDue_ = false;
    bool hasPose_ = false; // there is a pose from which a transition can start
    bool isEndPending_ = false, isLoopEndReported_ = false;

    std::map<AnimIndex, float> animRates_;
    std::map<std::string, std::vector<TransInfo>> additiveDeltas_; // by the name of the group
};

} // namespace kivo::world
