#include "engine/world/anim/SkeletalAnim.h"

#include "engine/common/FrameTimeControl.h"
#include "engine/world/anim/AnimSync.h"

#include <algorithm>
#include <utility>

namespace kivo::world {

using math3d::Vector3;

namespace {

constexpr float kFadePerMillisecond = 0.003f;

// Returns the weight for the channels in the mask, and 0 for the others, in the order that Lerp3 expects.
Vector3 ByChannel(float weight, uint16_t mask) {
    return {mask & TransChannel::kPosition ? weight : 0, mask & TransChannel::kRotation ? weight : 0,
            mask & TransChannel::kScale ? weight : 0};
}

float Share(float weight, float sum) { return sum > 0 ? weight / sum : 0; }

} // namespace

SkeletalAnim::SkeletalAnim() = default;
SkeletalAnim::~SkeletalAnim() = default;

void SkeletalAnim::SetRig(std::shared_ptr<const Rig> rig) {
    const bool continues = GetRig().GetSetCount() > 0 && GetRig().GetSets().files == rig->GetSets().files;
    const std::shared_ptr<const Rig> old = ChangeRig(std::move(rig), continues);
    if (!continues) {
        current_ = previous_ = {};
        currentPose_.clear();
        previousPose_.clear();
        events_.clear();
        animRates_.clear();
        additiveDeltas_.clear();
        transitLeft_ = 0;
        isFading_ = isEndPending_ = hasPose_ = false;
    }
    const Skeleton &from = old->GetSkeleton();
    const std::span reference = GetRig().GetReferencePose();
    for (std::vector<TransInfo> *pose : {&currentPose_, &previousPose_})
        *pose = GetRig().RemapBones(from, std::move(*pose), {reference.begin(), reference.end()});
    for (auto &[name, delta] : additiveDeltas_)
        delta = GetRig().RemapBones(from, std::move(delta), std::vector(reference.size(), TransInfo{.scale = {}}));
    // The skeleton may have new bones, which need a pose even if nothing is playing. A character that physics has left
    // on the ground stays there.
    isPoseDue_ = current_.main.location && !IsSetByPhysics();
}

void SkeletalAnim::Clear() { SetRig(GetEmptyRig()); }

// --- Every frame

void SkeletalAnim::Tick(bool withPose, const math3d::Matrix &world) {
    const FrameStep step = GetFrameStep(world);
    const bool hasChanges = TakeChanges(), isMoving = IsMoving();
    if (!std::exchange(areEventsNew_, false) || current_.isStopped) events_.clear();
    TouchAnims(current_);
    if (isMoving) Advance();
    if (!withPose) return;
    const bool isNew = isPoseDue_ && MakePose();
    // Even without a new pose, the IK chain may have to reach another target.
    if (!isNew && !isMoving && (!hasChanges || IsSetByPhysics())) return;
    SolveIk();
    ShowPose(&step);
}

bool SkeletalAnim::RefreshPose() {
    if (!isPoseDue_) return false;
    MakePose();
    SolveIk();
    ShowPoseWithChanges();
    return true;
}

void SkeletalAnim::SetTime(float milliseconds, AnimIndex anim) {
    if (!current_.main.location) return;
    const SkelPlayState *found = FindState(anim);
    SkelPlayState &state = found ? const_cast<SkelPlayState &>(*found) : current_.main;
    state.clock.SetPosition(milliseconds);
    if (&state == &current_.main) isEndPending_ = isLoopEndReported_ = false;
    transitLeft_ = 0;
    TouchAnim(current_.main.location);
    MakePose();
    ShowPose(nullptr);
}

// --- Time

// The frame time of this player, in milliseconds.
float SkeletalAnim::GetFrameTime() const { return float(FrameTimeControl::GetFrameTime()) * timeScale_; }

void SkeletalAnim::Advance() {
    if (transitLeft_ > 0 && previous_.IsMoving()) {
        TouchAnims(previous_);
        Step(previous_.main);
        AdvanceLayers(previous_);
    }
    AdvanceLayers(current_);
    if (current_.main.clock.IsPlaying()) StepCurrent();
    transitLeft_ = std::max(transitLeft_ - GetFrameTime() * rate_, 0.f);
    isPoseDue_ = true;
}

bool SkeletalAnim::Step(SkelPlayState &state) const {
    state.clock.SetSpeed(GetSpeed(state));
    return state.clock.Update();
}

void SkeletalAnim::StepCurrent() {
    SkelPlayState &state = current_.main;
    const utils::PlayClock before = state.clock;
    isEndPending_ = false;
    if (!Step(state)) return;
    QueueEvents(state, before);
    if (transitType_ == TransitType::Morph && transitLeft_ > 0 && previous_.main.clock.IsPlaying())
        ContinueSync(GetRig(), state, float(before.GetPosition()), previous_.main);

    // The clock predicts the end of a loop from the length of this frame, but the next frame may be longer or shorter.
    // This makes sure that each end is reported once.
    if (state.clock.GetLoopCount() != before.GetLoopCount()) isEndPending_ = !std::exchange(isLoopEndReported_, false);
    if (state.IsAtEnd() && !std::exchange(isLoopEndReported_, true)) isEndPending_ = true;
}

void SkeletalAnim::AdvanceLayers(Play &play) {
    if (play.layers.empty()) return;
    for (SkelPlayState &layer : play.layers) {
        const utils::PlayClock before = layer.clock;
        if (!layer.clock.IsPlaying())
            layer.fade -= play.FadesOut(layer) ? GetFrameTime() * kFadePerMillisecond : 0;
        else if (Step(layer) && (&play == &current_ || !FindState(GetRig().GetGlobalIndex(layer.location))))
            QueueEvents(layer, before); // if it continues in the new play, it reports them there
    }
    std::erase_if(play.layers, [](const SkelPlayState &layer) { return layer.fade <= 0; });
}

void SkeletalAnim::QueueEvents(const SkelPlayState &state, const utils::PlayClock &before) {
    const SkelAnimsData &set = GetRig().GetSet(state.location.set);
    ++stepCount_;
    set.GetAnimEvents(state.location.anim).CollectPassedEvents(before, state.clock, [&](const AnimEvent &event) {
        AnimEventRecord &record = events_.emplace_back(AnimEventRecord{GetRig().GetGlobalIndex(state.location),
                                                                       set.GetAnim(state.location.anim).nameHash,
                                                                       event.nameHash, event.groupHash, stepCount_});
        event.name.copy(record.name, kAnimNameSize - 1);
    });
}

void SkeletalAnim::TouchAnim(AnimLocation location, bool async) const {
    if (location) GetRig().GetSet(location.set).EnsureAnimResident(location.anim, async);
}

void SkeletalAnim::TouchAnims(const Play &play) const {
    TouchAnim(play.main.location);
    for (const SkelPlayState &layer : play.layers) TouchAnim(layer.location);
}

// --- Poses

bool SkeletalAnim::SampleState(SkelPlayState &state, std::span<TransInfo> pose) const {
    if (!state.location) return false;
    const SkelAnimation &anim = GetRig().GetAnim(state.location);
    if (!anim.keys) return false;
    const utils::KeyTimeList::Place key = anim.keyTimes.Locate(state.GetTime(), state.key);
    state.key = key.key;
    GetRig().Sample(state.location, key, GetRig().GetBinding(state.location).GetDriven(), pose);
    return true;
}

bool SkeletalAnim::Evaluate(Play &play, std::span<TransInfo> pose) {
    if (!SampleState(play.main, pose)) return false;
    if (!play.layers.empty()) {
        BlendLayers(play, pose);
    } else if (play.additiveDelta) {
        for (const auto [bone, track] : GetRig().GetBinding(play.main.location).GetDriven())
            AddOrSubtract(pose[bone], (*play.additiveDelta)[bone], play.additiveType);
    }
    return true;
}

// Each layer is blended with its share of the weights so far, which results in the weighted average of all. A layer
// with a higher priority starts new sums.
void SkeletalAnim::BlendLayers(Play &play, std::span<TransInfo> pose) {
    static std::vector<TransInfo> sampled(Rig::kMaxBones);
    static std::vector<Vector3> sums;
    sums.assign(GetBoneCount(), {});
    const auto weightsOf = [&](const SkelPlayState &state) {
        return ByChannel(state.weight, GetRig().GetAnim(state.location).channelMask);
    };
    for (const auto [bone, track] : GetRig().GetBinding(play.main.location).GetDriven())
        sums[bone] = weightsOf(play.main);

    int32_t priority = play.main.priority;
    for (SkelPlayState &layer : play.layers) {
        if (!SampleState(layer, sampled)) continue;
        if (layer.priority > priority) {
            priority = layer.priority;
            std::ranges::fill(sums, Vector3{});
        }
        const Vector3 weights = weightsOf(layer), faded = weights * layer.fade;
        for (const auto [bone, track] : GetRig().GetBinding(layer.location).GetDriven()) {
            const Vector3 sum = sums[bone] += weights;
            Lerp3(pose[bone], sampled[bone], {Share(faded.x, sum.x), Share(faded.y, sum.y), Share(faded.z, sum.z)});
        }
    }
}

// Computes the pose for the current time of the clocks. It does not matter how often this is called. Returns false if
// the keys are not loaded.
bool SkeletalAnim::MakePose() {
    const std::span<TransInfo> pose = EditPose();
    if (!isFading_) {
        isPoseDue_ = !Evaluate(current_, pose);
        return !isPoseDue_;
    }
    if (!previous_.isStopped) Evaluate(previous_, previousPose_);
    isPoseDue_ = !Evaluate(current_, currentPose_);
    isFading_ = transitLeft_ > 0;
    std::ranges::copy(currentPose_, pose.begin());
    if (isFading_) CrossFade(pose);
    return !isPoseDue_;
}

void SkeletalAnim::CrossFade(std::span<TransInfo> pose) const {
    const float t = transitLeft_ / transitLength_;
    const Slerper slerp(t);
    for (size_t bone = 0; bone < pose.size(); ++bone) {
        TransInfo &to = pose[bone];
        const TransInfo &from = previousPose_[bone];
        if (to.eulerOrder | from.eulerOrder) [[unlikely]] {
            Lerp(to, from, t);
            continue;
        }
        to.position += (from.position - to.position) * t;
        to.rotation = slerp(to.rotation, from.rotation);
        to.scale += (from.scale - to.scale) * t;
    }
}

// --- Bones at another time

math3d::Matrix SkeletalAnim::GetBoneMatrixAt(uint8_t bone, float milliseconds) {
    if (!current_.main.location) return GetBoneMatrix(bone);
    Play play = current_;
    std::vector<TransInfo> pose(GetPose().begin(), GetPose().end());
    TouchAnim(play.main.location, false);
    play.main.clock.SetPosition(milliseconds);
    Evaluate(play, pose);
    return ComposeBone(bone, pose);
}

std::optional<TransInfo> SkeletalAnim::SampleBoneAt(AnimIndex anim, uint32_t bone, float milliseconds, bool async) {
    const AnimLocation location = GetRig().LocateAnim(anim);
    if (!location) return {};
    TouchAnim(location, async);
    const std::vector<BoneBinding::Pair> &pairs = GetRig().GetBinding(location).pairs;
    const auto pair = std::ranges::find(pairs, bone, &BoneBinding::Pair::bone);
    if (pair == pairs.end() || !GetRig().GetAnim(location).keys) return {};
    std::vector<TransInfo> pose(GetBoneCount());
    GetRig().Sample(location, GetRig().GetAnim(location).keyTimes.Locate(milliseconds), {pair, 1}, pose);
    return pose[bone];
}

} // namespace kivo::world
