/*
 * Moves, turns, and scales a node by the difference between this frame's sample and the last one,
 * so changes made to the node by others are kept. Reset takes the first key as the last sample and
 * notes which properties differ between keys. Update then advances the clock, finds the keys
 * around it, and applies a step for each of these properties.
 */
#include "engine/world2d/anim/Track2D.h"

#include "engine/world2d/XmlFiles.h"
#include "engine/world2d/tree/SpaceNode2D.h"

namespace kivo::world2d {

using math3d::Quaternion;
using math3d::Vector3;

namespace {

constexpr float Vector3::*kAxes[] = {&Vector3::x, &Vector3::y, &Vector3::z};

// The share belongs to the earlier key: from 0 to 10 with a share of 0.75, the result is 2.5.
Vector3 Blend(const Vector3 &later, const Vector3 &earlier, float share) { return later + (earlier - later) * share; }

// A node cannot be scaled back from 0. So a scale of 0 is replaced by that of the key before, or else by the first one
// that is not 0.
Vector3 GetScale(std::span<const TrackKeyFrame> keys, const TrackKeyFrame *key) {
    // Each axis is searched alone. Scales of 3, 0, 2 become 3, 3, 2, and 0, 0, 2 become 2, 2, 2.
    // An axis that is 0 in all keys stays 0.
    Vector3 scale;
    for (const auto axis : kAxes) {
        const TrackKeyFrame *source = key;
        while (source->transform.scale.*axis == 0 && source != &keys.front()) --source;
        while (source->transform.scale.*axis == 0 && source != &keys.back()) ++source;
        scale.*axis = source->transform.scale.*axis;
    }
    return scale;
}

} // namespace

// Reset has to run here, since OnReset of this class cannot be reached from the base constructor.
// It fills `changing_` and `sample_` for the copy.
Track2D::Track2D(const Track2D &other) : KeyAnimation2D(other), accumType(other.accumType) { Reset(); }

void Track2D::OnReset() {
    clock_.reverse = false;
    changing_ = 0;
    if (GetKeys().empty()) return;
    // A property that is the same in all keys never gives a step, so Update can skip it.
    const Transform2D &first = GetKeys().front().transform;
    for (const auto &[time, transform] : GetKeys())
        changing_ |= (transform.position != first.position ? AttachPosition : 0) |
                     (transform.rotation != first.rotation ? AttachRotation : 0) |
                     (transform.scale != first.scale ? AttachScale : 0);
    sample_ = first;
    sample_.scale = GetScale(GetKeys(), &GetKeys().front());
}

void Track2D::Update(double frameTime) {
    if (!IsRunning() || !HasData()) return;
    // When a loop begins again, the step leads from the end back to the start. A property that
    // accumulates leaves out this step: from 90 to 20, the node would move by -70, but now stays
    // and goes on from there.
    const int32_t kept = Advance(frameTime) ? accumType : 0;
    const auto [earlier, later, share] = FindPlace();
    if (!later) return;
    if (changing_ & AttachPosition) {
        const auto [x, y, z] = Blend(later->transform.position, earlier->transform.position, share);
        // The sample is updated even if the step is not applied. Otherwise the next applied step
        // would contain the omitted ones.
        Vector3 &last = sample_.position;
        const Vector3 step = {x - std::exchange(last.x, x), y - std::exchange(last.y, y), z - std::exchange(last.z, z)};
        if (attachType & AttachPosition && !(kept & AccumPosition)) GetNode()->Translate(step);
    }
    if (changing_ & AttachRotation)
        Turn({earlier, later, share}, attachType & AttachRotation && !(kept & AccumRotation));
    if (changing_ & AttachScale) Scale({earlier, later, share}, attachType & AttachScale && !(kept & AccumScale));
}

void Track2D::Turn(const Place &place, bool applies) {
    const Quaternion before = sample_.rotation;
    sample_.rotation.Slerp(place.later->transform.rotation, place.earlier->transform.rotation, place.share, true);
    // The conjugate of a unit quaternion is its inverse, so the product is the turn from the last
    // sample to this one.
    Quaternion step = {-before.x, -before.y, -before.z, before.w};
    step.PostMultiply(sample_.rotation);
    if (applies) GetNode()->Rotate(step);
}

void Track2D::Scale(const Place &place, bool applies) {
    const Vector3 scale = Blend(GetScale(GetKeys(), place.later), GetScale(GetKeys(), place.earlier), place.share);
    Vector3 factors = {1, 1, 1};
    // From 2 to 3, the factor is 1.5. At 0 the factor stays 1 and the sample keeps its old value,
    // so the next factor covers both frames. This also keeps 0 out of the divisor.
    for (const auto axis : kAxes) // if the scale passes through 0, wait for the next frame
        if (scale.*axis != 0) factors.*axis = scale.*axis / std::exchange(sample_.scale.*axis, scale.*axis);
    if (applies) GetNode()->Scale(factors);
}

// --- Files

const Animation2D::Format &Track2D::GetFormat() const {
    static constexpr Format format = {"Track", "track", "load track with not track doc"};
    return format;
}

static constexpr FlagWord kAccumWords[] = {
    {"position", Track2D::AccumPosition}, {"scale", Track2D::AccumScale}, {"rotation", Track2D::AccumRotation}};
static constexpr FlagWord kAttachWords[] = {
    {"position", Track2D::AttachPosition}, {"scale", Track2D::AttachScale}, {"rotation", Track2D::AttachRotation}};

void Track2D::ReadFlags(const utils::XmlDoc &element) {
    accumType = ReadFlagWords(element, "AccumType", kAccumWords);
    // A file without this attribute changes all three properties.
    attachType = ReadFlagWords(element, "AttachType", kAttachWords, "position|scale|rotation|");
}

void Track2D::WriteFlags(const utils::XmlDoc &element) const {
    element->SetAttributeString("", "AccumType", FlagsToText(kAccumWords, accumType));
    element->SetAttributeString("", "AttachType", FlagsToText(kAttachWords, attachType));
}

} // namespace kivo::world2d
