/*
 * Records where an effect and its emitter have been, and answers where they were some seconds ago.
 * Each of the two lists holds stops with the time since the stop before. Note extends them frame
 * by frame, merging short or motionless spans, and carries the old way along after a jump. Finish
 * must come after the last Note, and GoTo sets the time that GetPast and GetVelocity then read by
 * interpolating.
 */
#include "engine/world/sfx/particles/EmitterWay.h"

#include "engine/world/track/TransInfo.h"

#include <algorithm>

namespace kivo::world {

using math3d::Quaternion;
using math3d::Vector3;

namespace {

constexpr size_t kMostStops = 60;
// From one frame to the next nobody speeds up so many times, and slows down again, but who is put elsewhere.
constexpr float kSudden = 4;
constexpr float kShortest = 0.03f, kLongest = 60; // seconds that it remembers

} // namespace

EmitterWay::Stop::Stop(const Transform &place, float time)
    : position(place.position), rotation(TransInfo::Of(place).rotation), time(time) {}

EmitterWay::EmitterWay(const Place &place, const Vector3 &velocity, float seconds, float longestLife)
    : effect_{{place.effect, 0}}, own_{{place.own, 0}}, beforeLast_(effect_[0]),
      longestLife_(std::clamp(longestLife, kShortest, kLongest)), speed_(velocity.Length()) {
    // The first stop lies where the effect was `seconds` ago, so both lists start with the two
    // stops that GoBack needs.
    effect_[0].position -= velocity * seconds;
    Add(effect_, {place.effect, seconds});
    Add(own_, {place.own, seconds});
}

// --- While nobody looks

void EmitterWay::Note(const Place &place, float step) {
    const float speed = (place.effect.position - effect_.back().position).Length() / step;
    // A jump is one fast frame between slower ones. With speeds of 2, 50 and 3, 50 is above 2 * 4,
    // and then 3 * 4 is below 50, so the way is taken along. This must happen before the new place
    // is added, while the last stop is still the end of the jump.
    if (isSudden_ && speed * kSudden < speed_) TakeAlong();
    isSudden_ = speed > speed_ * kSudden;
    speed_ = speed;
    // Kept apart from the list, because Add may overwrite that stop when it merges.
    beforeLast_ = effect_.back();
    Add(effect_, {place.effect, step});
    Add(own_, {place.own, step});
}

void EmitterWay::Add(Stops &stops, Stop now) const {
    const auto isThere = [&](const Stop &stop) {
        return stop.position.IsEqual(now.position, math3d::kTolerance) &&
               std::abs(stop.rotation.Dot(now.rotation)) > 1 - 1e-6f;
    };
    const bool isFirst = stops.size() == 1;
    const bool rests = !isFirst && isThere(stops.back()) && isThere(stops[stops.size() - 2]);
    // For a life of 6 s, a stop absorbs frames until it spans 0.1 s. At most 62 stops remain: 60
    // full spans cover the whole life, besides the unfinished last one and the start.
    if (rests || (!isFirst && stops.back().time < longestLife_ / kMostStops)) {
        now.time += stops.back().time;
        stops.back() = now;
    } else {
        if (stops.size() > kMostStops + 1) stops.erase(stops.begin());
        stops.push_back(now);
    }
}

bool EmitterWay::IsOver() const { return std::min(effect_.back().time, own_.back().time) > longestLife_; }

void EmitterWay::MoveWithScene(const Vector3 &offset) {
    for (Stop &stop : effect_) stop.position += offset;
    // `own_` is relative to the effect and stays, but a stale `beforeLast_` would add the offset
    // to a jump.
    beforeLast_.position += offset;
}

// The way keeps its height: it turns by the heading alone.
void EmitterWay::TakeAlong() {
    const Stop from = beforeLast_, to = effect_.back();
    const Quaternion turn = UnitProduct(to.rotation, Conjugate(from.rotation));
    Quaternion heading = {0, turn.y, 0, turn.w};
    heading.Normalize();
    for (size_t i = 0; i + 1 < effect_.size(); ++i) {
        effect_[i].position = to.position + heading.Rotate(effect_[i].position - from.position);
        effect_[i].rotation = UnitProduct(turn, effect_[i].rotation);
    }
}

// --- When it is seen again

void EmitterWay::Finish() {
    if (std::exchange(isSudden_, false)) TakeAlong();
}

void EmitterWay::GoBack(const Stops &stops, float seconds, Transform &place) {
    size_t i = stops.size() - 1;
    // With spans of 0.2 and 0.1 s, going back 0.25 s leaves 0.15 s in the older one, a share of
    // 0.75. Times before the oldest stop end at that stop.
    for (; i > 1 && seconds > stops[i].time; --i) seconds -= stops[i].time;
    const float share = std::min(seconds / stops[i].time, 1.f);
    const Stop &after = stops[i], &before = stops[i - 1];
    place.position = after.position + (before.position - after.position) * share;
    Quaternion rotation;
    rotation.Slerp(after.rotation, before.rotation, share, true);
    QuaternionToMatrix3(rotation, place.rotation);
    place.UpdateRotationFlag();
}

void EmitterWay::GetPast(Place &place) const {
    GoBack(effect_, ago_, place.effect);
    GoBack(own_, ago_, place.own);
}

Vector3 EmitterWay::GetVelocity() const {
    // Averages over a thirtieth of the life around the asked time; close to the present, the
    // window shifts back instead of reaching into the future.
    const float reach = longestLife_ / kMostStops, end = std::max(ago_ - reach, 0.f);
    Transform from, to;
    GoBack(effect_, end + 2 * reach, from);
    GoBack(effect_, end, to);
    return (to.position - from.position) / (2 * reach);
}

} // namespace kivo::world
