#pragma once

#include "engine/render/extended/IExtTechnique.h"
#include <memory>

namespace kivo::render {

class IRenderContext;
class ISceneContext;

// What the kinds ext::SimpleWater and ext::AdvancedWater also are. A surface lies at y = 0 of its render context, faces
// upwards, and has vertices with a position and a colour; the simple kind also wants texture coordinates. Main thread.
class IWaterTechnique : public virtual IExtTechnique {
public:
    // The caller's, who gives it geometry and place; the simple kind shows its texture 0.
    virtual std::unique_ptr<IRenderContext> CreateWaterMaterial() = 0;
    // In each frame, before the surface is offered to the scene, which has its camera by then.
    virtual void PrepareDraw(IRenderContext &water, ISceneContext &scene) = 0;

    // They take what the scene's water is to mirror, and what is to be seen through it, anew in each frame. Null for a
    // scene that has never had water, and from the simple kind.
    virtual ISceneContext *GetReflectionContext(const ISceneContext &scene) = 0;
    virtual ISceneContext *GetRefractionContext(const ISceneContext &scene) = 0;
};

} // namespace kivo::render
