/*
 * Steps a track's clock and builds its final placement from the parent's placement, then its own
 * motion, then the offset. The result stays in current_, which the getters and the child tracks
 * read. Recompute takes the parent's current_ as it is, so the parent has to be brought up to date
 * first. A linked parent follows the clock calls of its child, while an ordinary parent keeps its
 * own clock.
 */
#include "engine/world/track/TrackBase.h"

#include "engine/common/log/LogPrint.h"
#include "engine/world/track/TrackFactory.h"

#include <cmath>

namespace kivo::world {

using math3d::Matrix3;
using math3d::Vector3;

namespace {

constexpr size_t kMaxNameLength = 259;
constexpr double kFrame = 1000. / 60; // about a frame in milliseconds, even while the game's time is stopped

std::string_view TruncateName(const char *name) { return std::string_view(name ? name : "").substr(0, kMaxNameLength); }

} // namespace

template <class Visit>
void TrackBase::ForChain(Visit visit) {
    for (TrackBase *track = this; track; track = track->GetChainLink()) visit(*track);
}

template <class Track>
Track &TrackBase::GetChainEnd(Track &track) {
    return track.isChained_ ? GetChainEnd<Track>(*track.parent_) : track;
}

// With `deep`, the search moves outwards as long as the next parent has a parent itself: for A
// with parent B with parent C, it stops at B, whose parent_ is C. If there is no parent at all,
// the result's parent_ is null.
template <class Track>
Track &TrackBase::GetParentHolder(Track &track, bool deep) {
    Track &end = GetChainEnd(track);
    const bool isFurtherOut = deep && end.parent_ && GetChainEnd(*end.parent_).parent_;
    return isFurtherOut ? GetParentHolder<Track>(*end.parent_, true) : end;
}

void TrackBase::Release() {
    if (--references_ > 0) return;
    TrackFactory::Instance().RemoveTrack(this);
    delete this;
}

void TrackBase::SetName(const char *name) { name_ = TruncateName(name); }
void TrackBase::SetFileName(const char *path) { fileName_ = TruncateName(path); }

// --- The frame

void TrackBase::Recompute() {
    current_ = {};
    GetMotion(GetTime(), current_);
    if (parent_) {
        const Transform own = current_;
        current_ = parent_->current_;
        current_.Combine(own);
    }
    if (hasOffset_) current_.Combine(offset_);
    if (components_ != TransChannel::kAll) KeepChannels(current_, components_ | TransChannel::kPosition);
    isFresh_ = true;
}

bool TrackBase::Advance() {
    // The parent advances before this track reads its placement. Update is the first operand
    // below, so that short-circuiting cannot skip it. The parent's own accumulation and facing are
    // not applied, because they belong to Step.
    const bool parentMoved = parent_ && parent_->Advance();
    if (!clock_.Update() && !parentMoved && !isDirty_) return false;
    isDirty_ = false;
    Recompute();
    return true;
}

bool TrackBase::Step() {
    const Vector3 before = current_.position;
    const int32_t loops = clock_.GetLoopCount();
    if (!Advance()) return false;
    // Do not use the clock's event for this, because it stays set while the clock is paused.
    const bool hasLooped = clock_.GetLoopCount() != loops;
    // A loop adds the change of one pass to the offset so far: a change of 5 along z, without
    // rotation, brings 5, 10, 15 after three loops. givenOffset_ stays as it is, so Start can
    // return to it.
    if (accumulate_ && hasLooped) {
        Transform next = loopDelta_;
        next.Combine(offset_);
        SetCurrentOffset(next);
    }
    if (!orientation_.facesForward) return true;
    // The jump back to the start would point against the motion, so the direction is sampled ahead
    // instead. On a closed path the ends coincide, and the ordinary difference still works.
    if (hasLooped && !accumulate_ && !GetDisplacement(clock_.GetRangeStart(), clock_.GetRangeEnd()).IsZero())
        FaceAhead();
    else
        FaceForward(current_.position - before);
    return true;
}

void TrackBase::FaceAhead() {
    if (!orientation_.facesForward) return;
    const double now = clock_.GetPosition();
    FaceForward(GetDisplacement(now, now + (clock_.reverse ? -kFrame : kFrame)));
}

// Moves the real clock to both times and back, recomputing current_ each time. This discards a
// rotation set by FaceForward, so the turn has to come afterwards.
Vector3 TrackBase::GetDisplacement(double from, double to) {
    const double now = clock_.GetPosition();
    SetTime(from);
    const Vector3 start = current_.position;
    SetTime(to);
    const Vector3 displacement = current_.position - start;
    SetTime(now);
    return displacement;
}

// A zero displacement keeps the last direction, initially +z. Unless the up axis is to be kept,
// the side axis is, and up becomes forward cross side: (0, 0, 1) cross (1, 0, 0) gives (0, 1, 0).
void TrackBase::FaceForward(const Vector3 &displacement) {
    if (!displacement.IsZero()) forward_ = displacement.Normalized();
    const Vector3 ownUp = current_.rotation.GetRow(1), upBySide = forward_.Cross(current_.rotation.GetRow(0));
    // An axis cannot be kept if the motion is parallel to it.
    const bool takesOwnUp = orientation_.keepsUp ? !forward_.Cross(ownUp).IsZero() : upBySide.IsZero();
    current_.SetOrient(forward_, takesOwnUp ? ownUp : upBySide);
}

// --- The clock

bool TrackBase::Play() {
    if (!clock_.Play()) return false;
    if (TrackBase *link = GetChainLink()) link->Play();
    return true;
}

void TrackBase::Start(float time) {
    offset_ = givenOffset_;
    Play();
    SetTime(time);
}

void TrackBase::Pause() {
    ForChain([](TrackBase &track) { track.clock_.Stop(); });
}

void TrackBase::SetTime(double time) {
    clock_.SetPosition(time);
    // The link moves before Recompute, which reads its placement. An ordinary parent keeps its
    // time.
    if (TrackBase *link = GetChainLink()) link->SetTime(time);
    Recompute();
}

void TrackBase::SetSpeed(float speed) {
    ForChain([&](TrackBase &track) { track.clock_.SetSpeed(speed); });
}

void TrackBase::SetReverse(bool reverse) {
    // Invert toggles the change per loop, so a repeated call with the same direction must not
    // reach it.
    if (reverse == clock_.reverse) return;
    loopDelta_.Invert();
    ForChain([&](TrackBase &track) { track.clock_.reverse = reverse; });
}

void TrackBase::SetLoop(bool loop) {
    ForChain([&](TrackBase &track) { track.clock_.loop = loop; });
}

void TrackBase::SetRange(float start, float end) {
    ForChain([&](TrackBase &track) { track.clock_.SetRange(start, end); });
}

void TrackBase::GetRange(float &start, float &end) const {
    start = float(clock_.GetRangeStart());
    end = float(clock_.GetRangeEnd());
}

void TrackBase::SetLength(float length) {
    const bool hasLength = length > math3d::kTolerance && std::isfinite(length);
    ForChain([&](TrackBase &track) {
        track.length_ = hasLength ? length : 0;
        hasLength ? track.clock_.SetLength(length) : track.clock_.Clear();
    });
}

void TrackBase::SetAccumulate(uint16_t flags) {
    accumulate_ = flags;
    ComputeLoopDelta();
}

void TrackBase::ComputeLoopDelta() {
    loopDelta_ = {};
    if (!accumulate_) return;
    const float now = GetTime() < length_ ? GetTime() : 0;
    const auto placementAt = [&](float time) {
        SetTime(time);
        return GetWithoutOffset();
    };
    // In reverse, a pass begins at the end of the clock. Of the change, only the scale and the
    // chosen axes of the position are kept, and no rotation: (2, 0, 5) with only kZ becomes (0, 0,
    // 5).
    const Transform start = placementAt(clock_.reverse ? length_ : 0), end = placementAt(clock_.reverse ? 0 : length_);
    const Transform change = Transform::GetFrame(start, end);
    const auto kept = [&](uint16_t axis) { return accumulate_ & axis ? 1.f : 0.f; };
    loopDelta_.position = Scaled(change.position, {kept(Accumulate::kX), kept(Accumulate::kY), kept(Accumulate::kZ)});
    loopDelta_.scale = change.scale;
    SetTime(now);
}

// --- The result

bool TrackBase::GetTransformParts(Vector3 *position, Matrix3 *rotation, Vector3 *scale) const {
    if (position) *position = current_.position;
    if (rotation) *rotation = current_.rotation;
    if (scale) *scale = current_.scale;
    return isFresh_;
}

Transform TrackBase::GetWithoutOffset() const {
    Transform motion = current_;
    motion.CombineInverse(offset_);
    return motion;
}

bool TrackBase::GetMatrix(math3d::Matrix &out, bool withoutOffset) const {
    (withoutOffset ? GetWithoutOffset() : current_).ToMatrix(out);
    return isFresh_;
}

void TrackBase::SetOffset(const Transform &offset) {
    givenOffset_ = offset;
    SetCurrentOffset(offset);
}

void TrackBase::SetCurrentOffset(const Transform &offset) {
    offset_ = offset;
    hasOffset_ = true;
    Recompute();
}

void TrackBase::SetTransform(const Transform &transform) {
    // Solves for the offset that leads from the motion to the wanted placement: without rotation
    // and scale, a motion at x = 3 and a target at x = 10 give an offset of 7.
    SetOffset(Transform::GetFrame(GetWithoutOffset(), transform));
}

void TrackBase::SetTransformParts(const Vector3 *position, const Matrix3 *rotation, const Vector3 *scale) {
    Transform wanted = current_;
    if (position) wanted.position = *position;
    if (rotation) wanted.SetRotation(*rotation);
    if (scale) wanted.scale = *scale;
    SetTransform(wanted);
}

void TrackBase::ScaleOffset(float factor) {
    offset_.position *= factor;
    givenOffset_.position *= factor;
    if (parent_) parent_->ScaleOffset(factor);
}

// --- The parent

void TrackBase::SetChainLink(common::Held<TrackBase> link) {
    // Removing a link that does not exist must not drop an ordinary parent.
    if (!link && !isChained_) return;
    isChained_ = link != nullptr;
    parent_ = std::move(link);
}

bool TrackBase::SetParent(ITrack *parent, bool deep) {
    if (parent == this && references_ > 1)
        common::LogError("do not use track instance for multiple target! ref count: %d", references_);
    if (!parent) return false;
    TrackBase *child = &GetChainEnd(*this);
    while (deep && child->parent_) child = child->parent_.get();
    // Refuses a parent that is the child or has it further out, because Advance would recurse
    // without end in such a ring.
    for (const TrackBase *above = Of(parent); above; above = above->parent_.get())
        if (above == child) return false;
    child->parent_ = common::Hold(Of(parent));
    child->isDirty_ = true;
    return true;
}

ITrack *TrackBase::GetParent(bool deep) const { return GetParentHolder(*this, deep).parent_.get(); }

TrackPtr TrackBase::DetachParent(bool deep) {
    TrackBase &holder = GetParentHolder(*this, deep);
    // Update does not step a paused track without a parent, so the flag is needed for the removal
    // to show.
    if (holder.parent_) holder.isDirty_ = true;
    return std::move(holder.parent_);
}

} // namespace kivo::world
