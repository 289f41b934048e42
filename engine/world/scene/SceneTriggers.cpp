#include "engine/world/scene/SceneTriggers.h"

#include "engine/world/scene/Scene.h"
#include "engine/world/space/GraphOperation.h"
#include "engine/world/trigger/SceneTrigger.h"

#include <utility>

// The loops use indices, because events may remove triggers.

namespace kivo::world {

SceneTriggers::SceneTriggers(Scene &scene) : scene_(scene) {}
SceneTriggers::~SceneTriggers() = default;

ISceneTrigger *SceneTriggers::Get(uint32_t index) const {
    return index < triggers_.size() ? triggers_[index] : nullptr;
}

ISceneTrigger *SceneTriggers::Create() {
    Add(*own_.emplace_back(std::make_unique<SceneTrigger>()));
    return triggers_.back();
}

void SceneTriggers::Remove(ISceneTrigger *trigger) {
    const auto found = std::find(triggers_.begin(), triggers_.end(), trigger);
    if (found == triggers_.end()) return;
    SceneTrigger &removed = *std::exchange(*found, triggers_.back());
    triggers_.pop_back();
    removed.OnRemove(scene_);
}

void SceneTriggers::Reset() {
    GraphOperation operation;
    for (size_t i = 0; i < triggers_.size(); ++i) triggers_[i]->Reset(scene_);
}

void SceneTriggers::UpdatePosition(const math3d::Vector3 &position) {
    GraphOperation operation;
    const double now = scene_.GetClock();
    for (size_t i = 0; i < triggers_.size(); ++i)
        if (triggers_[i]->IsInside() && !triggers_[i]->Contains(position)) triggers_[i]->OnLeave(scene_, now);
    for (size_t i = 0; i < triggers_.size(); ++i) {
        SceneTrigger &trigger = *triggers_[i];
        if (!trigger.IsInside() && trigger.Contains(position)) trigger.OnEnter(scene_, now);
        trigger.Update(scene_, now);
    }
}

void SceneTriggers::Step(double now) {
    for (size_t i = 0; i < triggers_.size(); ++i) triggers_[i]->Update(scene_, now);
}

void SceneTriggers::MoveWithScene(const math3d::Vector3 &offset) {
    for (const auto &trigger : own_) trigger->MoveWithScene(offset);
}

} // namespace kivo::world
