#pragma once

#include "engine/world/trigger/ISceneTrigger.h"
#include "engine/world/trigger/TriggerEvent.h"

namespace kivo::world {

// Owned by the scene node of its file, or by the scene. The scene calls its functions.
class SceneTrigger final : public ISceneTrigger {
public:
    SceneTrigger() = default;
    // `placement` is the transform of the file that contains the trigger, and `layer` is the scene node of that file,
    // if it has one. Events of unknown kinds are ignored.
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
    void LogMissingTargets(Scene &scene) const;
    void End(Scene &scene, void (TriggerEvent::*end)(Scene &, bool));

    std::vector<std::unique_ptr<TriggerEvent>> events_;
    std::string name_;
    const SceneNode *layer_ = nullptr;
    Transform transform_;
    Scene *scene_ = nullptr; // the scene that it has last changed; valid while it is inside or running
    uint32_t visits_ = 0;    // since the last reset
    bool isInside_ = false;
    bool isRunning_ = false;   // some event wants updates
    bool isSearching_ = false; // entered, and the events' targets may still be loading
};

} // namespace kivo::world
