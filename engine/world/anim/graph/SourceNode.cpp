/*
 * Plays one clip on a clock of its own and samples it into a pose. BindClip turns the clip name
 * into a location in the rig and resets the clock. After that, Update moves the clock, queues the
 * clip's events and reports the change of phase, while Evaluate reads the pose at the clock's
 * position or at a phase from the caller. The methods that play or sample the clip ask GetPlayer
 * first and do nothing without it.
 */
#include "engine/world/anim/graph/SourceNode.h"

#include "engine/world/anim/Animator.h"

namespace kivo::world {

Animator *SourceNode::GetPlayer() const {
    Animator *player = clipMissing_ || !playState_.location ? nullptr : GetAnimator();
    // Without a model, the rig has no sets.
    return player && playState_.location.set < player->GetRig().GetSetCount() ? player : nullptr;
}

void SourceNode::BindClip() {
    const Animator *player = GetAnimator();
    const AnimLocation location =
        player ? player->GetRig().LocateAnim(player->GetRig().FindAnim(clipName.c_str())) : AnimLocation{};
    // A null animator gives an empty location too, so `player` can be used without a check after
    // this block. On failure, playState_ is left as it was.
    if (!location) {
        if (!allowMissingAsset) python::Raise(PyExc_Exception, "Invalid clip name: %s", clipName.c_str());
        clipMissing_ = true;
        return;
    }
    // If the node had nothing to play when it was activated, it starts now.
    const bool couldPlay = !clipMissing_ && playState_.clock.GetLength() > 0;
    // Read this before the reset below clears the clock. A node whose old clip was stopped stays
    // stopped with the new one.
    const bool plays = couldPlay ? playState_.clock.IsPlaying() : active_;
    player->TouchAnim(location, false);
    const SkelAnimation &clip = player->GetRig().GetAnim(location);
    clipMissing_ = false;
    // This also drops a loop flag from SetLoop, so SetLoop has to be called after BindClip to have
    // an effect.
    playState_ = {};
    playState_.location = location;
    playState_.clock.loop = clip.loop;
    playState_.clock.SetLength(clip.length);
    if (plays) playState_.clock.Play();
}

float SourceNode::GetPhase() const {
    const utils::PlayClock &clock = playState_.clock;
    return clock.GetLength() > 0 ? float(clock.GetPosition()) / float(clock.GetLength()) : 0;
}

void SourceNode::Update(float rate) {
    Animator *player = GetPlayer();
    if (!player) return;
    player->TouchAnim(playState_.location, false);
    utils::PlayClock &clock = playState_.clock;
    if (!clock.IsPlaying()) return;
    // The phase is read before the clock moves. The clock takes direction and speed separately:
    // timeScale_ 0.5 and rate -2 give -1, which becomes reverse with speed 1.
    const float speed = timeScale_ * rate, phase = GetPhase();
    clock.reverse = speed < 0;
    clock.SetSpeed(std::abs(speed));
    // The events to queue lie between this copy and the moved clock. clock.Update() has to stay
    // the first operand below, otherwise a node that ignores its events would stand still.
    const utils::PlayClock before = clock;
    // If the node is in another model's tree, nothing would read its events.
    if (clock.Update() && !ignoreEvent && player->IsUpdating()) player->QueueEvents(playState_, before);
    OnPhaseMoved(phase, GetPhase(), clock.reverse);
    if (std::exchange(clock.reverse, false)) clock.Play(); // at its start, it has not finished
}

void SourceNode::Evaluate(PoseBuffer &out, const float *phase) {
    const Animator *player = GetPlayer();
    if (!player) return out.weights.fill(0);
    player->TouchAnim(playState_.location, false);
    const Rig &rig = player->GetRig();
    // SampleState overwrites the driven bones, so the reference pose must be there first. If the
    // clip drives every bone, the copy is not needed.
    if (rig.GetBinding(playState_.location).drivenCount < rig.GetBoneCount())
        std::ranges::copy(rig.GetReferencePose(), out.bones.begin());
    // Samples a copy of the state, so that a phase from the caller does not move the node's own
    // clock. With a length of 2000, phase 0.25 samples at 500.
    const auto sampleAt = [&](float wanted) {
        SkelPlayState then = playState_;
        then.clock.SetPosition(then.clock.GetLength() * wanted);
        return player->SampleState(then, out.bones);
    };
    const bool hasKeys = phase ? sampleAt(*phase) : player->SampleState(playState_, out.bones);
    std::fill_n(out.weights.begin(), rig.GetBoneCount(), hasKeys ? 1.f : 0.f);
}

void SourceNode::SetPhase(float phase) {
    if (clipMissing_) return;
    utils::PlayClock &clock = playState_.clock;
    const double time = clock.GetLength() * phase;
    clock.SetPosition(time);
    // Moving a finished clip back lets it play again, but phase 1 leaves it stopped at its end. A
    // clock with length 0 is not started either.
    if (time < clock.GetLength() - math3d::kTolerance && active_ && !clock.IsPlaying()) clock.Play();
}

void SourceNode::Activate() {
    // Set even if the clip is missing, because BindClip reads it to decide whether a later clip
    // starts.
    active_ = true;
    if (!clipMissing_) playState_.clock.Play();
}

void SourceNode::Deactivate() {
    active_ = false;
    if (clipMissing_) return;
    playState_.clock.Stop();
    playState_.clock.SetPosition(0);
}

IAnimationNode::Timing SourceNode::GetDurationAndPhase() const {
    return GetPlayer() ? Timing{float(playState_.clock.GetLength()) / 1000, GetPhase()} : Timing{};
}

float SourceNode::GetLength() const {
    const Animator *player = GetPlayer();
    // Clip lengths are in milliseconds: 1500 gives 1.5.
    return player ? player->GetRig().GetAnim(playState_.location).length / 1000 : 0;
}

void SourceNode::SetLoop(bool loop) {
    if (!clipMissing_) playState_.clock.loop = loop;
}

} // namespace kivo::world
