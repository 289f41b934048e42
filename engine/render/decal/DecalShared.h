#pragma once

#include "engine/render/effect/ITechnique.h"
#include "engine/render/resource/ITexture.h"

namespace kivo::render {

class IRenderer;

// Resources that all decals share. Each is created at its first use, so a game without decals pays nothing, and is kept
// until the renderer ends. Main thread only.
class DecalShared {
public:
    static DecalShared &Instance();

    ITechnique *GetTechnique(IRenderer &renderer);
    // A black spot of 64 x 64 pixels: half opaque in the middle, transparent outside the inscribed circle. Null if it
    // cannot be created.
    ITexture *GetFalloffTexture(IRenderer &renderer);
    void ReleaseResources();

private:
    TechniquePtr technique_;
    TexturePtr falloff_;
};

} // namespace kivo::render
