#pragma once

#include "engine/render/effect/ITechnique.h"
#include "engine/render/resource/ITexture.h"

namespace kivo::render {

class IRenderer;

// What all decals have in common. Each thing is made at its first use, so a game without decals pays nothing, and is
// kept until the renderer ends. Main thread.
class DecalShared {
public:
    static DecalShared &Instance();

    ITechnique *GetTechnique(IRenderer &renderer);
    // 64 x 64, black, half opaque in the middle and clear from the inscribed circle on. Null when it can't be made.
    ITexture *GetFalloffTexture(IRenderer &renderer);
    void ReleaseResources();

private:
    TechniquePtr technique_;
    TexturePtr falloff_;
};

} // namespace kivo::render
