#pragma once

#include "engine/world/scene/IScene.h"

namespace kivo::world {

// Fills one light's shadow map in each frame. The light owns it, and has it registered with its scene while it throws
// a shadow there.
class ShadowMapDependency : public IScene::IRenderDependency {
public:
    virtual ~ShadowMapDependency() = default;
    // It is not registered any more: forgets what it knew of the scene.
    virtual void Reset() = 0;

    // Light-space perspective shadow maps.
    bool lispsmEnable = false;
    float lispsmRate = 1;
};

} // namespace kivo::world
