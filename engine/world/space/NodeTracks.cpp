/*
 * Blends a node between its current track and the one it replaces, and turns their results into
 * movement. Attach makes the old track the previous player and starts the new one; Update then
 * steps the tracks each frame and shows the current result or a mix. An absolute track changes
 * only shown_, while a relative one writes local_. So a relative track's offset has to be synced
 * whenever something else sets local_, except during a blend, which adds only the steps.
 */
#include "engine/world/space/NodeTracks.h"

#include "engine/common/FrameTimeControl.h"
#include "engine/common/log/LogPrint.h"
#include "engine/world/space/SpaceNode.h"

#include <algorithm>
#include <cfloat>
#include <utility>

namespace kivo::world {

namespace {

Transform Kept(Transform transform, uint16_t channels) {
    KeepChannels(transform, channels <= TransChannel::kAll ? channels : 0);
    return transform;
}

// A weight of 1 gives `from`.
Transform Mix(const Transform &from, const Transform &to, float weight) {
    TransInfo mixed = TransInfo::Of(to);
    Lerp(mixed, TransInfo::Of(from), weight);
    Transform result;
    mixed.ToTransform(result);
    return result;
}

} // namespace

bool NodeTracks::Attach(ITrack *newTrack, const ISpaceNode::TrackOptions &options) {
    TrackBase *track = TrackBase::Of(newTrack);
    if (options.channels == 0 || track == current_.track.get()) return false;
    const bool comesBack = track && track == previous_.track.get();
    // The node's own reference to a track that is still being blended out would fail this test, so
    // a track that comes back is exempt.
    if (track && !comesBack && track->GetRefCount() > 1) {
        common::LogError("Do not use track instance for multiple target! ref count: %d", track->GetRefCount());
        return false;
    }
    // Held before EndBlend gives up previous_, which may have the only other reference to a track
    // that comes back.
    common::Held<TrackBase> held = common::Hold(track);
    if (const Transform *inside = GetTrackTransform(); inside && track && options.relative) {
        // The relative track has to start from where the node is now.
        Transform placed = *inside;
        placed.Combine(local_);
        local_ = placed;
    }

    const bool blends = options.blendTime >= math3d::kTolerance && (track || isRelative_ || !IsBlending());
    const bool interruptsBlend = IsBlending() && GetTrackTransform();
    // GetFrame gives the offset from the new blend's source to what the node shows now, so an
    // interrupted blend goes on without a jump.
    interruptedOffset_ = interruptsBlend ? Transform::GetFrame(current_.GetAbsoluteResult(), shown_) : Transform{};
    // current_ must be empty before EndBlend, or its SyncOrigin would give a relative old track a
    // new offset.
    Player old = std::exchange(current_, {});
    EndBlend();
    if (blends) {
        previous_ = std::move(old);
        if (previous_.track) previousShown_ = previous_.isRelative ? shown_ : previous_.track->GetTransform();
        // The cap keeps an infinite time from giving infinity / infinity, which is NaN, as the
        // weight in StepBlend.
        blendDuration_ = blendRemaining_ = std::min(options.blendTime, FLT_MAX);
    }
    if (isRelative_ || !track) shown_ = {};
    isRelative_ = options.relative;
    if (!track) return true;

    current_ = {std::move(held), options.channels, options.relative};
    Start(*track, options);
    return true;
}

void NodeTracks::Start(TrackBase &track, const ISpaceNode::TrackOptions &options) {
    track.Start(options.startPosition);
    if (!isRelative_) return track.FaceAhead();
    shown_ = track.GetTransform();
    SyncOrigin();
}

void NodeTracks::SetTime(float time, bool takesNodeAlong) {
    EndBlend();
    current_.track->SetTime(time);
    if (!isRelative_) return;
    if (takesNodeAlong) {
        if (Show()) node_.OnTransformChanged();
        return;
    }
    shown_ = current_.track->GetTransform();
    SyncOrigin();
}

void NodeTracks::Clear() {
    current_ = {};
    EndBlend();
}

void NodeTracks::EndBlend() {
    if (previous_.track) previous_.track->Pause();
    previous_ = {};
    // Zeroed before OnNodeMoved, which does nothing while a blend runs.
    blendDuration_ = blendRemaining_ = 0;
    OnNodeMoved();
}

// Changes the track's offset so that the last applied result matches the node's current transform. A step that has not
// been applied yet is not lost.
void NodeTracks::SyncOrigin() {
    if (!current_.track) return;
    // Without its old offset, shown_ is the track's own result; the new origin then takes that
    // result to local_.
    shown_.CombineInverse(current_.track->GetOffset());
    const Transform origin = Transform::GetFrame(Kept(shown_, current_.channels), local_);
    shown_.Combine(origin);
    current_.track->SetCurrentOffset(origin);
}

bool NodeTracks::Update() {
    TrackBase *track = current_.track.get();
    if (!track || node_.IsMovedByPhysics()) return false;
    const bool hasStepped = isRelative_ && Step();
    const bool nodeMoved = IsBlending() ? StepBlend() : track->IsFresh() && Show();
    const bool trackMoved = isRelative_ ? hasStepped : Step();
    // Last, because a listener may change anything.
    if (nodeMoved) node_.OnTransformChanged();
    return trackMoved;
}

bool NodeTracks::Step() {
    if (previous_.track) previous_.track->Update();
    return current_.track->Update();
}

bool NodeTracks::Show() {
    const uint16_t channels = current_.channels;
    if (!isEnabled || channels > TransChannel::kAll) return false;
    shown_ = current_.track->GetTransform();
    if (isRelative_)
        CopyChannels(shown_, local_, channels);
    else if (channels != TransChannel::kAll)
        KeepChannels(shown_, channels);
    return true;
}

bool NodeTracks::StepBlend() {
    // Scaled by the speed of the new track: with 200 ms left of 200, a 20 ms frame at speed 2
    // leaves 160, and the old track's weight is 0.8.
    blendRemaining_ -= float(FrameTimeControl::GetFrameTime()) * current_.track->GetSpeed();
    if (!IsBlending()) {
        EndBlend();
        return Show();
    }
    const float weight = std::min(blendRemaining_ / blendDuration_, 1.f);
    if (isEnabled) isRelative_ ? ShowRelativeBlend(weight) : ShowAbsoluteBlend(weight);
    return isEnabled;
}

// The identity for a relative track, whose result is already in the local transform.
Transform NodeTracks::Player::GetAbsoluteResult() const {
    return track && !isRelative ? Kept(track->GetTransform(), channels) : Transform{};
}

void NodeTracks::ShowAbsoluteBlend(float weight) {
    Transform from = previous_.GetAbsoluteResult();
    from.Combine(interruptedOffset_);
    shown_ = Mix(from, current_.GetAbsoluteResult(), weight);
}

void NodeTracks::ShowRelativeBlend(float weight) {
    const auto takeStep = [](const Player &player, Transform &shown) {
        if (!player.track) return Transform{};
        Transform step = player.track->GetTransform();
        // Leaves the movement since the last frame: exchange stores the new result and returns the
        // old one, which is then taken out.
        step.CombineInverse(std::exchange(shown, step));
        return Kept(step, player.channels);
    };
    // Mixes movements rather than places: steps of 10 and 2 units at weight 0.75 move the node by
    // 8.
    Transform step = Mix(takeStep(previous_, previousShown_), takeStep(current_, shown_), weight);
    step.Combine(local_);
    local_ = step;
}

} // namespace kivo::world
