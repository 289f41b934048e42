#pragma once

#include "engine/detour/IDetourSystem.h"

#include <vector>

namespace kivo::detour {

class SceneDetour;

class DetourSystem final : public IDetourSystem {
public:
    static DetourSystem &Instance();

    void ReleaseAll() override;
    ISceneDetour *CreateSceneDetour(world::IScene *owner) override;
    IDetourSegment *CreateDetourSegment() override;

    // Releases the device resources. Call before the renderer is released.
    void Prerelease();
    // Called when one is deleted.
    void RemoveSceneDetour(SceneDetour &navigation) { std::erase(navigations_, &navigation); }

private:
    std::vector<SceneDetour *> navigations_;
};

} // namespace kivo::detour
