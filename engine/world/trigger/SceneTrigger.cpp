/*
 * Keeps the state of one trigger box and passes the scene's calls on to its events. OnEnter and
 * OnLeave set isRunning_, and Update then runs until no event asks for more. The visit counter
 * decides through TakesPart whether events that run only once still get calls. Reset and OnRemove
 * both go through End, which returns the trigger to its state before the first visit.
 */
#include "engine/world/trigger/SceneTrigger.h"

#include "engine/common/log/LogOnce.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/scenefile/ISceneFiles.h"

#include <cmath>
#include <utility>

namespace kivo::world {

namespace {

// Transforms a route to world space. Scales the speed as well, so that the route takes as long as in the file.
void PlaceRoute(TriggerEventRecord &route, const Transform &placement) {
    // Has to be measured before the points move. For example, a route of length 10 at speed 2
    // takes 5 seconds. Placed with scale 3, it has length 30, and the speed becomes 2 * 30 / 10 =
    // 6, which again takes 5 seconds.
    const float length = (route.end - route.start).Length();
    for (math3d::Vector3 *point : {&route.start, &route.end}) *point = placement.TransformPoint(*point);
    if (!placement.IsScaled() || length == 0) return;
    const float speed = std::bit_cast<float>(route.values[0]) * (route.end - route.start).Length() / length;
    route.values[0] = std::bit_cast<uint32_t>(speed);
}

} // namespace

SceneTrigger::SceneTrigger(const TriggerRecord &record, const Transform &placement, const SceneNode *layer)
    : name_(record.name), layer_(layer), transform_(record.transform) {
    transform_.Combine(placement);
    for (const TriggerEventRecord &event : record.events)
        if (TriggerEventRecord *added = AddEvent(event.kind)) {
            *added = event;
            if (event.kind == TriggerEventKind::Route) PlaceRoute(*added, placement);
        }
}

bool SceneTrigger::Contains(const math3d::Vector3 &point) const {
    // Brings the point into the axes of the box, so that each axis can be tested alone. The scale
    // is the full edge length: with 4, offsets between -2 and 2 are inside. A negative scale
    // counts like a positive one, and a box with a zero edge contains nothing.
    const math3d::Vector3 offset = InverseRotated(point - transform_.position, transform_.rotation);
    const auto isWithin = [](float distance, float size) { return std::abs(distance) < std::abs(size) / 2; };
    const math3d::Vector3 &size = transform_.scale;
    return isWithin(offset.x, size.x) && isWithin(offset.y, size.y) && isWithin(offset.z, size.z);
}

bool SceneTrigger::TakesPart(const TriggerEvent &event) const {
    // The count goes up on entering, so an event that runs once still takes part after the first
    // visit has ended, until the position enters again.
    return visits_ <= 1 || !(event.record.function & TriggerEventRecord::kOnce);
}

void SceneTrigger::OnEnter(Scene &scene, double now) {
    constexpr double kLongAfter = 60000; // milliseconds
    isInside_ = isRunning_ = true;
    scene_ = &scene;
    // Finish the fades of events that run only once. After the first visit they are not updated, and would stop
    // halfway.
    if (visits_ == 1)
        for (const auto &event : events_)
            if (event->record.function & TriggerEventRecord::kOnce) event->Update(scene, now + kLongAfter);
    // Has to come after the fades are finished and before the loop, because TakesPart reads the
    // new count.
    ++visits_;
    for (const auto &event : events_)
        if (TakesPart(*event)) event->OnEnter(scene, now);
    isSearching_ = true;
}

void SceneTrigger::LogMissingTargets(Scene &scene) const {
    for (const auto &event : events_) {
        const TriggerEventRecord &record = event->record;
        if (TakesPart(*event) && !record.file.empty() && !event->HasTarget(scene))
            common::WarnOnce("Scene file " + record.file + ": Event.target \"" + record.target + "\" not found");
    }
}

void SceneTrigger::OnLeave(Scene &scene, double now) {
    for (const auto &event : events_)
        if (TakesPart(*event)) event->OnLeave(scene, now);
    isInside_ = isSearching_ = false;
    // Events may have to fade back, so they need updates after the position has left.
    isRunning_ = true;
}

void SceneTrigger::Update(Scene &scene, double now) {
    if (isSearching_ && scene.GetFiles().GetLoadingProgress() >= 1) {
        isSearching_ = false;
        LogMissingTargets(scene);
    }
    if (!std::exchange(isRunning_, false)) return;
    // The flag was cleared above, so one event that returns true is enough to keep the updates
    // going. The |= does not short-circuit, so an earlier true does not keep later events from
    // being updated.
    for (const auto &event : events_)
        if (TakesPart(*event)) isRunning_ |= event->Update(scene, now);
}

void SceneTrigger::OnRemove(Scene &scene) {
    if (isInside_ || isRunning_) End(scene, &TriggerEvent::OnRemove);
}

void SceneTrigger::End(Scene &scene, void (TriggerEvent::*end)(Scene &, bool)) {
    // Events that no longer take part are called too, but with false. The flags and the count are
    // cleared only after the loop, because this argument depends on them.
    for (const auto &event : events_) (*event.*end)(scene, isInside_ && TakesPart(*event));
    visits_ = 0;
    isInside_ = isRunning_ = isSearching_ = false;
}

void SceneTrigger::MoveWithScene(const math3d::Vector3 &offset) {
    transform_.position += offset;
    for (const auto &event : events_) event->record.start += offset, event->record.end += offset;
}

TriggerEventRecord *SceneTrigger::GetEvent(uint32_t index) {
    return index < events_.size() ? &events_[index]->record : nullptr;
}

TriggerEventRecord *SceneTrigger::AddEvent(TriggerEventKind kind) {
    std::unique_ptr<TriggerEvent> event = TriggerEvent::Create(kind, layer_);
    // The vector holds pointers, so records that were handed out stay where they are when it
    // grows.
    return event ? &events_.emplace_back(std::move(event))->record : nullptr;
}

bool SceneTrigger::RemoveEvent(uint32_t index) {
    if (index >= events_.size()) return false;
    // The event has to take back its changes before it is destroyed. This function gets no scene,
    // hence the stored one.
    if (isInside_ || isRunning_) events_[index]->OnRemove(*scene_, isInside_ && TakesPart(*events_[index]));
    std::swap(events_[index], events_.back());
    events_.pop_back();
    return true;
}

bool SceneTrigger::RemoveEventRecord(const TriggerEventRecord *record) {
    const auto found = std::ranges::find(events_, record, [](const auto &event) { return &event->record; });
    // If the record is not found, the index equals the event count, and RemoveEvent returns false.
    return RemoveEvent(uint32_t(found - events_.begin()));
}

} // namespace kivo::world
