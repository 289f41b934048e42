#pragma once

#include "engine/world/trigger/TriggerRecord.h"

#include <memory>

namespace kivo::world {

class Scene;
class SceneNode;

// One deed of a trigger; as it stands it does nothing. It finds its target anew in every step, for that may come and
// go. `now` is in the milliseconds of IUtils.
class TriggerEvent {
public:
    // Null for a kind that there is not.
    static std::unique_ptr<TriggerEvent> Create(TriggerEventKind kind, const SceneNode *layer);
    virtual ~TriggerEvent() = default;

    virtual bool HasTarget(Scene &) const { return true; }
    virtual void OnEnter(Scene &, double /*now*/) {}
    virtual void OnLeave(Scene &, double /*now*/) {}
    // True while it wants further updates.
    virtual bool Update(Scene &, double /*now*/) { return false; }
    // Takes back at once what it has done.
    virtual void Reset(Scene &, bool /*wasInside*/) {}
    // Its trigger goes, and nobody else would ever take back what it is doing.
    virtual void OnRemove(Scene &scene, bool wasInside) { Reset(scene, wasInside); }

    TriggerEventRecord record;

protected:
    const SceneNode *layer_ = nullptr; // of the file that has its trigger; null for a trigger of the scene
};

} // namespace kivo::world
