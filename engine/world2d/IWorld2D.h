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
    // Once in each logic frame.
    virtual void Update() = 0;
    // Once in each drawn frame, behind the 3D world: queues the canvases in the order of their making, those of the GUI
    // last.
    virtual void Draw() = 0;

    // All that is made here is the caller's to release. Names may be null. There are no canvases without a renderer.
    virtual ICanvas *CreateCanvas() = 0;
    // As large as the texture, or as that part of it.
    virtual Image2D *CreateImage(render::ITexture &texture, const math3d::Rect &uv, const char *name) = 0;
    virtual Image2D *CreateImage(render::ITexture &texture, const char *name) = 0;
    // Without frames for an empty path.
    virtual Sprite2D *CreateSprite(const char *path, const char *name) = 0;
    virtual Emitter2D *CreateEmitter(const char *name) = 0;

protected:
    ~IWorld2D() = default;
};

} // namespace kivo::world2d
