#include "engine/world/WorldClock.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/space/GraphOperation.h"
#include "engine/world/trigger/SceneTrigger.h"

// The walks go by index, for what an event does may take triggers away.

namespace kivo::world {

ISceneTrigger *Scene::GetTrigger(uint32_t index) const { return index < triggers_.size() ? triggers_[index] : nullptr; }

ISceneTrigger *Scene::CreateTrigger() { return &KeepTrigger(std::make_unique<SceneTrigger>()); }

SceneTrigger &Scene::KeepTrigger(std::unique_ptr<SceneTrigger> trigger) {
    AddTrigger(*trigger);
    return *ownTriggers_.emplace_back(std::move(trigger));
}

void Scene::RemoveTrigger(ISceneTrigger *trigger) {
    const auto found = std::find(triggers_.begin(), triggers_.end(), trigger);
    if (found == triggers_.end()) return;
    SceneTrigger &removed = *std::exchange(*found, triggers_.back());
    triggers_.pop_back();
    // Nobody would ever take back what it has done.
    if (removed.IsInside() || removed.IsRunning()) removed.Reset(*this);
}

void Scene::ResetTriggers() {
    GraphOperation operation;
    for (size_t i = 0; i < triggers_.size(); ++i) triggers_[i]->Reset(*this);
}

void Scene::UpdateTriggerPosition(const math3d::Vector3 &position) {
    GraphOperation operation;
    const double now = GetClockMs();
    for (size_t i = 0; i < triggers_.size(); ++i)
        if (triggers_[i]->IsInside() && !triggers_[i]->Contains(position)) triggers_[i]->OnLeave(*this, now);
    for (size_t i = 0; i < triggers_.size(); ++i) {
        SceneTrigger &trigger = *triggers_[i];
        if (!trigger.IsInside() && trigger.Contains(position)) trigger.OnEnter(*this, now);
        trigger.Update(*this, now);
    }
}

void Scene::StepTriggers(double now) {
    for (size_t i = 0; i < triggers_.size(); ++i) triggers_[i]->Update(*this, now);
}

} // namespace kivo::world
