#pragma once

#include "engine/world/label/SimUiBatch.h"
#include "engine/world/label/SimUiObject.h"
#include "engine/world/objects/SimpleMgr.h"

#include <map>

namespace kivo::world {

class Scene;

// A scene's panels, sorted by depth.
class SimUiObjectMgr final : public SimpleMgr {
public:
    static constexpr uint32_t kTypeId = TypeId::kSimUiObject;
    explicit SimUiObjectMgr(Scene &) : SimpleMgr("SimUiObject", kTypeId) {}

    bool AddObject(ISpaceObject *object) override;
    bool RemoveObject(ISpaceObject *object) override;
    // Changes the depth of a panel. It is then on top of all others with that depth.
    void Rerank(SimUiObject &panel, int32_t depth);

    // If it is on, the panels are drawn together with transparent objects instead of over them.
    void EnablePostProcess(bool on) { hasPostProcess_ = on; }
    // Draws into the current render step. `viewport` is a rectangle of its target. If it is null, uses the target's own
    // viewport. Hot path.
    void Render(const render::Viewport *viewport);

private:
    std::map<SimUiObject::Rank, SimUiObject *> panels_;
    uint64_t lastSerial_ = 0;
    SimUiBatch batch_;
    bool hasPostProcess_ = false;
};

} // namespace kivo::world
