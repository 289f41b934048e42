#pragma once

#include "engine/world/trigger/ISceneTrigger.h"
#include "engine/world/trigger/TriggerEvent.h"

namespace kivo::world {

// Owned by the scene node of its file, or by the scene, which calls its steps.
class SceneTrigger final : public ISceneTrigger {
public:
    SceneTrigger() = default;
    // Where the file that holds it has been placed, and the node that carries the file, if one does. Events of unknown
    // kinds are left out.
    SceneTrigger(const TriggerRecord &record, const Transform &placement, const SceneNode *layer = nullptr);

    void SetName(std::string name) { name_ = std::move(name); }
    const std::string &GetName() const { return name_; }
    // A point on a face is outside.
    bool Contains(const math3d::Vector3 &point) const;
    bool IsInside() const { return isInside_; }

    void OnEnter(Scene &scene, double now);
    void OnLeave(Scene &scene, double now);
    void Update(Scene &scene, double now);
    void Reset(Scene &scene) { End(scene, &TriggerEvent::Reset); }
    void OnRemove(Scene &scene);
    void MoveWithScene(const math3d::Vector3 &offset);

    uint32_t GetEventCount() const override { return uint32_t(events_.size()); }
    TriggerEventRecord *GetEvent(uint32_t index) override;
    TriggerEventRecord *AddEvent(TriggerEventKind kind) override;
    bool RemoveEvent(uint32_t index) override;
    bool RemoveEventRecord(const TriggerEventRecord *record) override;
    const Transform &GetTransform() const override { return transform_; }
    void SetTransform(const Transform &transform) override { transform_ = transform; }

private:
    bool TakesPart(const TriggerEvent &event) const;
    void TellLostTargets(Scene &scene) const;
    void End(Scene &scene, void (TriggerEvent::*end)(Scene &, bool));

    std::vector<std::unique_ptr<TriggerEvent>> events_;
    std::string name_;
    const SceneNode *layer_ = nullptr;
    Transform transform_;
    Scene *scene_ = nullptr; // that it has last changed; good while it is inside or running
    uint32_t visits_ = 0;    // since the last reset
    bool isInside_ = false;
    bool isRunning_ = false;   // some event wants updates
    bool isSearching_ = false; // has been entered, and what is on its way may still bring the events' targets
};

} // namespace kivo::world
