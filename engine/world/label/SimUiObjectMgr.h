#pragma once

#include "engine/world/label/SimUiBatch.h"
#include "engine/world/label/SimUiObject.h"
#include "engine/world/objects/SimpleMgr.h"

#include <map>

namespace kivo::world {

class Scene;

// A scene's panels, in the order of their depths.
class SimUiObjectMgr final : public SimpleMgr {
public:
    static constexpr uint32_t kTypeId = TypeId::kSimUiObject;
    explicit SimUiObjectMgr(Scene &) : SimpleMgr("SimUiObject", kTypeId) {}

    bool AddObject(ISpaceObject *object) override;
    bool RemoveObject(ISpaceObject *object) override;
    // For one of its panels, which then lies on all others of that depth.
    void Rerank(SimUiObject &panel, int32_t depth);

    // On: they are drawn with what is transparent, instead of over it.
    void EnablePostProcess(bool on) { hasPostProcess_ = on; }
    // Into the current render step: into that rectangle of its target, or with null into the target's own. Hot.
    void Render(const render::Viewport *viewport);

private:
    std::map<SimUiObject::Rank, SimUiObject *> panels_;
    uint64_t lastSerial_ = 0;
    SimUiBatch batch_;
    bool hasPostProcess_ = false;
};

} // namespace kivo::world
