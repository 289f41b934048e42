#pragma once

#include "engine/render/extended/IExtTechnique.h"
#include <memory>

namespace kivo::render {

class IRenderContext;
class ISceneContext;

// Additional interface of the kinds ext::SimpleWater and ext::AdvancedWater. A surface lies at y = 0 of its render
// context and faces up. Its vertices have a position and a color, and for the simple kind also texture coordinates.
// Main thread only.
class IWaterTechnique : public virtual IExtTechnique {
public:
    // Creates the render context of a surface. The caller owns it, and sets its geometry and transform. The simple kind
    // shows its texture 0.
    virtual std::unique_ptr<IRenderContext> CreateWaterMaterial() = 0;
    // Call in each frame, before adding the surface to the scene. The scene must have its camera by then.
    virtual void PrepareDraw(IRenderContext &water, ISceneContext &scene) = 0;

    // Add to these contexts, in each frame, what the scene's water reflects, and what is visible through it. Null if
    // the scene has never had water, and for the simple kind.
    virtual ISceneContext *GetReflectionContext(const ISceneContext &scene) = 0;
    virtual ISceneContext *GetRefractionContext(const ISceneContext &scene) = 0;
};

} // namespace kivo::render
