#pragma once

#include "engine/world/trigger/TriggerRecord.h"

#include <memory>

namespace kivo::world {

class Scene;
class SceneNode;

// An action of a trigger. The base class does nothing. Derived classes search for their target in each call, because it
// can come and go. `now` is the time of Scene::GetClock.
class TriggerEvent {
public:
    // Null if `kind` is not valid.
    static std::unique_ptr<TriggerEvent> Create(TriggerEventKind kind, const SceneNode *layer);
    virtual ~TriggerEvent() = default;

    virtual bool HasTarget(Scene &) const { return true; }
    virtual void OnEnter(Scene &, double /*now*/) {}
    virtual void OnLeave(Scene &, double /*now*/) {}
    // True if it needs further updates.
    virtual bool Update(Scene &, double /*now*/) { return false; }
    // Immediately undoes what the event has done.
    virtual void Reset(Scene &, bool /*wasInside*/) {}
    // Called when the trigger is removed. Has to undo whatever the event is doing, because nothing else would.
    virtual void OnRemove(Scene &scene, bool wasInside) { Reset(scene, wasInside); }

    TriggerEventRecord record;

protected:
    const SceneNode *layer_ = nullptr; // node of the trigger's file; null for a trigger of the scene
};

} // namespace kivo::world
