#pragma once

#include "engine/render/IRenderer.h"
#include "engine/render/extended/IWaterTechnique.h"
#include "engine/render/pipeline/IRenderContext.h"
#include "engine/render/pipeline/ISceneContext.h"

namespace kivo::tests {

// Adds water to a scene that draws at least one object. The water reflects and refracts the objects that the scene
// assigns to it.
class Pond final : render::ISceneContext::IHooker {
public:
    Pond(render::IRenderer &renderer, render::ISceneContext &scene)
        : water_(dynamic_cast<render::IWaterTechnique &>(
              *renderer.GetExtTechnique(render::ext::AdvancedWater, render::CapsCheck::Refuse))),
          scene_(scene), surface_(water_.CreateWaterMaterial()) {
        scene_.SetHooker(this);
    }
    ~Pond() { scene_.SetHooker(nullptr); }

    render::ISceneContext &GetReflection() const { return *water_.GetReflectionContext(scene_); }
    render::ISceneContext &GetRefraction() const { return *water_.GetRefractionContext(scene_); }

private:
    bool OnRenderContext(render::IRenderContext &) override { return water_.PrepareDraw(*surface_, scene_), true; }

    render::IWaterTechnique &water_;
    render::ISceneContext &scene_;
    const std::unique_ptr<render::IRenderContext> surface_;
};

} // namespace kivo::tests
