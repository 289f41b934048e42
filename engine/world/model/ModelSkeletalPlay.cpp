#include "engine/common/FrameTimeControl.h"
#include "engine/world/WorldState.h"
#include "engine/world/anim/Animator.h"
#include "engine/world/anim/graph/IAnimationNode.h"
#include "engine/world/mesh/MeshSkeletalData.h"
#include "engine/world/model/IAnimListener.h"
#include "engine/world/model/ModelSkeletal.h"
#include "engine/world/space/GraphOperation.h"
#include "engine/world/space/SpaceNode.h"
#include "engine/world/track/TrackData.h"
#include "engine/world/track/TrackFactory.h"
#include "engine/world/track/TrackSampled.h"

namespace kivo::world {

using common::LogError;

namespace {

// Visits the characters on sockets and bones, and all others that are children of the node.
template <class Visit>
void ForEachChildCharacter(const ISpaceNode *node, Visit visit) {
    for (uint32_t i = 0; SpaceNode *child = node ? SpaceNode::Of(node->GetChild(i)) : nullptr; ++i)
        if (ModelSkeletal *model = ModelSkeletal::Of(child->GetObject())) visit(*child, *model);
}

} // namespace

// --- What moves the bones

ModelSkeletal::Mover ModelSkeletal::GetMover() const {
    if (IsPhysicsEnable()) return Mover::Physics;
    return animator_->IsPoseOfTree() ? Mover::Graph : Mover::Clip;
}

void ModelSkeletal::OnPhysicsEnable(bool enable) {
    if (enable) {
        animator_->RefreshPose(); // otherwise a hidden character would fall from the pose in which it was last visible
        StopAnimation();
        animator_->KeepPose();
    }
    animator_->SetTreePaused(enable);
}

bool ModelSkeletal::IsHeldByPhysics() const {
    if (GetMover() != Mover::Physics) return false;
    common::LogWarning("playing animation when physics is active may cause error!");
    return true;
}

// --- Playing

template <class Start>
bool ModelSkeletal::Play(Start start) {
    if (IsHeldByPhysics()) return true;
    const GraphOperation operation;
    const AnimIndex previous = animator_->GetCurrentAnim();
    const uint32_t playCount = animator_->GetPlayCount(), startCount = animator_->GetStartCount();
    if (!start()) return false;
    hasAnimEnded_ &= animator_->GetStartCount() == startCount;
    animator_->SwitchToPlayer();
    isDirty_ = true;
    seq_ = nullptr;
    if (!GetSpaceNode()) LogError("Model::OnAnimChanged failed: model has no space node!");
    if (animator_->GetPlayCount() == playCount && IsOnRootTrack())
        AdaptRootTrack(*rootTrack_);
    else
        PlayRootTrack();
    OnLayersChanged();
    if (previous != animator_->GetCurrentAnim()) OnAnimChanged(previous);
    return true;
}

bool ModelSkeletal::PlayAnimation(AnimIndex anim, PlayOptions options) {
    if (!GetScene()) {
        LogError("%s play animation %d failed, model not in scene!", GetResName().c_str(), anim);
        return false;
    }
    if (IsHeldByPhysics()) return true;
    if (!animator_->GetAnim(anim)) return false;
    const GraphOperation operation;
    Play([&] { return animator_->PlayAnimation(anim, options); });
    PlayInChildren(options);
    return true;
}

void ModelSkeletal::PlayInChildren(PlayOptions options) {
    options.transition = {};
    ForEachChildCharacter(GetSpaceNode(), [&](const SpaceNode &node, ModelSkeletal &child) {
        const Rig &rig = child.animator_->GetRig();
        const SkelAnimation *own = animator_->GetAnim(kNoAnim);
        if (!own || !(node.GetInheritFlags() & Inherit::kAnimation) || !node.GetScene() || !rig.GetSetCount()) return;
        if (child.GetMover() != Mover::Clip) return;
        AnimIndex anim = rig.FindAnim(own->name.c_str());
        if (anim == kNoAnim) anim = rig.GetSet(0).GetAgsFile().initAnim;
        if (anim == kNoAnim) return;
        child.updateFrequency_ = updateFrequency_;
        child.PlayAnimation(anim, options);
    });
}

bool ModelSkeletal::PlayAnimSegment(const char *name, AnimTransit transit, float rate) {
    return Play([&] { return animator_->PlaySegment(name, transit, rate); });
}

bool ModelSkeletal::PlayAnimGroup(const char *name, AnimTransit transit, float rate) {
    if (!animator_->FindAnimGroup(name)) LogError("No animation group named %s!", name);
    return Play([&] { return animator_->PlayGroup(name, transit, rate); });
}

bool ModelSkeletal::PlayAnimGroupList(std::span<const AnimPlayRequest> members, AnimTransit transit, float rate) {
    return Play([&] { return animator_->PlayRequests(members, transit, rate); });
}

void ModelSkeletal::StopAnimation(AnimIndex anim) {
    const GraphOperation operation;
    animator_->Stop();
    seq_ = nullptr;
    StopRootTrack();
    OnAnimStopped(anim == kNoAnim ? animator_->GetCurrentAnim() : anim);
    if (anim == kNoAnim) RecordEndedLayers();
}

void ModelSkeletal::Seek(float milliseconds, AnimIndex anim, bool takesNodeAlong) {
    animator_->SetTime(milliseconds, anim);
    if (IsOnRootTrack())
        SpaceNode::Of(GetSpaceNode())->SetTrackTime(animator_->GetCurrentState().GetTime(), takesNodeAlong);
    isDirty_ = true;
    OnPoseChanged();
}

void ModelSkeletal::SetAnimRate(float rate, AnimIndex anim) {
    if (!(rate > 0)) {
        common::LogWarning("%s: animation rate %g is ignored, it must be above 0", GetResName().c_str(), double(rate));
        return;
    }
    animator_->SetAnimRate(rate, anim);
    OnSpeedChanged(rate);
}

void ModelSkeletal::SetTimeScale(float timeScale) {
    if (timeScale == animator_->GetTimeScale()) return;
    animator_->SetTimeScale(timeScale);
    OnSpeedChanged(animator_->GetAnimRate());
}

void ModelSkeletal::OnSpeedChanged(float rate) {
    if (rootTrack_) rootTrack_->SetSpeed(animator_->GetSpeed(animator_->GetCurrentState()));
    if (!g_worldSettings.inheritSpeedRate) return;
    const SpaceNode *node = SpaceNode::Of(GetSpaceNode());
    for (uint32_t i = 0; const SpaceNode *child = node ? node->GetChild(i) : nullptr; ++i)
        if (child->GetAttachment().model) PropagateSpeed(child->GetObject(), rate, animator_->GetTimeScale());
}

void ModelSkeletal::SetAnimLoop(bool loop) {
    animator_->SetAnimLoop(loop);
    if (rootTrack_) rootTrack_->SetLoop(loop);
}

bool ModelSkeletal::IsOnRootTrack() const {
    return rootTrack_ && GetSpaceNode() && GetSpaceNode()->GetTrack() == rootTrack_.get();
}

bool ModelSkeletal::IsAttachedToObject() const {
    const ISpaceNode *parent = GetSpaceNode() ? GetSpaceNode()->GetParent() : nullptr;
    return parent && parent->GetObject();
}

void ModelSkeletal::StopRootTrack() {
    if (IsOnRootTrack()) GetSpaceNode()->DetachFromTrack();
    rootTrack_.reset();
}

// Gives the track the loop flag, direction, and speed of the current clip.
void ModelSkeletal::AdaptRootTrack(ITrack &track) const {
    const SkelPlayState &state = animator_->GetCurrentState();
    track.SetLoop(state.clock.loop);
    track.SetReverse(state.clock.reverse);
    track.SetSpeed(animator_->GetSpeed(state));
}

// Starts root motion: from its current position, the node follows the pivot track of the current animation. The old and
// the new motion blend like the poses. If the new animation has no pivot track, an empty track lets the old motion fade
// out.
void ModelSkeletal::PlayRootTrack() {
    ISpaceNode *node = GetSpaceNode();
    const SkelPlayState &state = animator_->GetCurrentState();
    const bool isMoved = state.clock.IsPlaying() && animator_->GetAnim(kNoAnim)->HasPivotMotion();
    // A node measures the blend time at the speed of the track, but the player at that of the model. An attached
    // character stays where it is.
    const float blendTime = IsAttachedToObject() ? 0 : animator_->GetRunningTransition().time * state.speedFactor;
    const bool runsOut = IsOnRootTrack() && rootTrack_->GetDuration() > 0 && blendTime > 0;
    if (!node || !(isMoved || runsOut)) return StopRootTrack();
    common::Held<TrackSampled> track = TrackFactory::Instance().CreateSampledTrack();
    if (isMoved) {
        track->BindSegment(*animator_->GetAnim(kNoAnim)->pivotTrack);
        track->SetRange(float(state.clock.GetRangeStart()), float(state.clock.GetRangeEnd()));
    }
    AdaptRootTrack(*track);
    if (node->AttachToTrack(track.get(), {.blendTime = blendTime, .relative = true, .startPosition = state.GetTime()}))
        rootTrack_ = std::move(track);
}

bool ModelSkeletal::GetAccumMatrix(AnimIndex index, math3d::Matrix &out) const {
    const SkelAnimation *anim = animator_->GetAnim(index);
    if (!anim || !anim->HasPivotMotion() || anim->pivotTrack->GetKeyCount() == 0) return false;
    anim->pivotTrack->GetKeyMatrix(out, anim->pivotTrack->GetKeyCount() - 1);
    return true;
}

// --- Sequences

bool ModelSkeletal::PlayAnimSeq(const char *name) {
    if (IsHeldByPhysics()) return true;
    const AnimSeq *seq = animator_->FindAnimSeq(name, &seqSet_);
    if (!seq || seq->items.empty()) {
        if (seq)
            LogError("Failed to play animation sequence %s! No animations in this sequence!", name);
        else
            LogError("No animation sequence named %s!", name);
        return false;
    }
    seq_ = seq;
    nextSeqItem_ = 0;
    return StartNextSeqItem();
}

bool ModelSkeletal::StartNextSeqItem() {
    const AnimSeq *seq = std::exchange(seq_, nullptr);
    seqItemTime_ = 0;
    while (GetMeshCount() > 0 && nextSeqItem_ < seq->items.size()) {
        const auto &[kind, name, target, rate, duration, transit] = seq->items[nextSeqItem_++];
        const bool plays = kind == AnimSeqItem::Kind::Group ? PlayAnimGroup(name.c_str(), transit, rate)
                           : kind == AnimSeqItem::Kind::Segment
                               ? PlayAnimSegment(name.c_str(), transit, rate)
                               : PlayAnimation(animator_->GetRig().GetGlobalIndex({seqSet_, target}),
                                               {.transition = transit, .rate = rate});
        if (!plays || GetMeshCount() == 0) continue;
        seq_ = seq;
        return true;
    }
    return false;
}

void ModelSkeletal::StepSequence() {
    hasSeqEnded_ = false;
    if (!seq_) return;
    const float duration = seq_->items[nextSeqItem_ - 1].duration;
    seqItemTime_ += float(FrameTimeControl::GetFrameTime()) * animator_->GetTimeScale();
    const bool isOver = duration < -math3d::kTolerance
                            ? animator_->IsEndPending() || animator_->GetCurrentState().IsAtEnd()
                            : seqItemTime_ >= duration;
    hasSeqEnded_ = isOver && !StartNextSeqItem();
    if (!hasSeqEnded_) return;
    for (IAnimListener *listener : animListeners_) listener->OnAnimSeqEnd();
    // An animation that has ended by itself may still be blending in, so do not stop it.
    animator_->GetCurrentState().clock.IsPlaying() ? StopAnimation() : OnAnimStopped(animator_->GetCurrentAnim());
}

} // namespace kivo::world
