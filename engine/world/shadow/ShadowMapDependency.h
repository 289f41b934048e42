#pragma once

#include "engine/world/scene/IScene.h"
#include "engine/world/shadow/ShadowCasters.h"

namespace kivo::render {
class ICameraBase;
}

namespace kivo::world {

class ILight;

// Draws the shadow map of one light in every frame in which it is visible. The light owns it, and registers it with the
// scene while it casts shadows there.
class ShadowMapDependency : public IScene::IRenderDependency {
public:
    // Null for a spot light.
    static std::unique_ptr<ShadowMapDependency> Create(ILight &light);
    virtual ~ShadowMapDependency() = default;

    void Render() final;
    // The whole scene has been moved, including what the map shows.
    virtual void OnSceneMoved(const math3d::Vector3 & /*offset*/) {}

    // Light-space perspective shadow maps, for a directional light.
    bool lispsmEnable = false;
    float lispsmRate = 1;

protected:
    explicit ShadowMapDependency(ILight &light) : light_(light) {}

    // Finds the casters, and sets the map's camera and the light's matrices. If there is nothing to draw, returns false
    // and does not change them.
    virtual bool Prepare(Scene &scene, render::ICameraBase &camera) = 0;

    ILight &light_;
    ShadowCasters casters_;
};

} // namespace kivo::world
