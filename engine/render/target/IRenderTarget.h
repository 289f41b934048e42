#pragma once

#include "engine/kvimage/PixelFormat.h"
#include "engine/math3d/Color.h"
#include "engine/render/ID3DDevice.h"

#include <memory>

namespace kivo::rm {
class KVResource;
}

namespace kivo::render {

class ITexture;
struct TextureSize;

// Identifies a render target. The id of a released target is used again.
using TargetId = uint8_t;
inline constexpr TargetId kNoTarget = 0; // as an argument of the renderer: the current target
inline constexpr TargetId kBackBuffer = 255;

// Something to draw into: the window, a texture, a surface. Owned by the renderer. Main thread only.
//
// Viewports are measured from the top left on every kind. A texture that was drawn into has its first row at the bottom
// if DeviceCaps::bottomLeftTargets is set, as on OpenGL. A texture from a file always has it at the top.
class IRenderTarget {
public:
    virtual TargetId GetId() const = 0;
    // Size of its surfaces, or of the window if it has none.
    virtual TextureSize GetSize() const = 0;

    virtual void SetClearColor(math3d::Color32 color) = 0;
    virtual math3d::Color32 GetClearColor() const = 0;
    // Whether the target is cleared before the first draw of each frame.
    virtual void SetAutoClear(bool on) = 0;
    // Clears the target once more, even if it was already cleared in this frame.
    virtual void RequestClear() = 0;

    // An empty viewport means the whole target.
    virtual const Viewport &GetViewport() const = 0;
    virtual void SetViewport(const Viewport &viewport) = 0;

    // The first color surface. Null if there is none, as for the back buffer.
    virtual std::shared_ptr<rm::KVResource> GetColorSurface() const = 0;
    virtual image::PixelFormat GetDepthFormat() const = 0;
    // Both make this target use a depth buffer that belongs to a texture or another target. This target then no longer
    // clears depth. False for the back buffer, and if the other one has no depth buffer.
    virtual bool SetDepthTexture(ITexture *texture) = 0;
    virtual bool ShareDepthSurface(TargetId other) = 0;

protected:
    ~IRenderTarget() = default;
};

} // namespace kivo::render
