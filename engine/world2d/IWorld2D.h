#pragma once

#include "engine/math3d/Forward.h"

namespace kivo::render {
class ITexture;
}

namespace kivo::world2d {

class Emitter2D;
class ICanvas;
class Image2D;
class Sprite2D;

// The 2D world: canvases of flat objects (docs/world2d.md). Published as "IWorld2d_0.2". Main thread only.
class IWorld2D {
public:
    virtual bool Init() = 0;
    // Call once in each logic frame.
    virtual void Update() = 0;
    // Call once in each drawn frame, after the 3D world. Queues the canvases in the order in which they were created,
    // those of the GUI last.
    virtual void Draw() = 0;

    // The caller must release everything that is created here. Names may be null. CreateCanvas returns null if there is
    // no renderer.
    virtual ICanvas *CreateCanvas() = 0;
    // The image is as large as the texture, or as this part of it.
    virtual Image2D *CreateImage(render::ITexture &texture, const math3d::Rect &uv, const char *name) = 0;
    virtual Image2D *CreateImage(render::ITexture &texture, const char *name) = 0;
    // If `path` is empty, the sprite has no frames.
    virtual Sprite2D *CreateSprite(const char *path, const char *name) = 0;
    virtual Emitter2D *CreateEmitter(const char *name) = 0;

protected:
    ~IWorld2D() = default;
};

} // namespace kivo::world2d
