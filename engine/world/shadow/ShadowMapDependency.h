#pragma once

#include "engine/world/scene/IScene.h"
#include "engine/world/shadow/ShadowCasters.h"

namespace kivo::render {
class ICameraBase;
}

namespace kivo::world {

class ILight;

// Fills one light's shadow map in each frame. The light owns it, and has it registered with its scene while it throws
// a shadow there.
class ShadowMapDependency : public IScene::IRenderDependency {
public:
    // Null for a spot.
    static std::unique_ptr<ShadowMapDependency> Create(ILight &light);
    virtual ~ShadowMapDependency() = default;

    void Render() final;
    // The whole scene has been moved, and what the map shows with it.
    virtual void OnSceneMoved(const math3d::Vector3 & /*offset*/) {}

    // Light-space perspective shadow maps, for a directional light.
    bool lispsmEnable = false;
    float lispsmRate = 1;

protected:
    explicit ShadowMapDependency(ILight &light) : light_(light) {}

    // Finds the casters, and sets the map's camera and the light's matrix. False: there is nothing to draw, and both
    // stay as they were.
    virtual bool Prepare(Scene &scene, render::ICameraBase &camera) = 0;

    ILight &light_;
    ShadowCasters casters_;
};

} // namespace kivo::world
