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

// What everybody knows a target by. The id of a released target is given out again.
using TargetId = uint8_t;
inline constexpr TargetId kNoTarget = 0; // as an argument of the renderer: the current one
inline constexpr TargetId kBackBuffer = 255;

// Something to draw into: the window, a texture, a surface. The renderer owns it. Main thread.
//
// Viewports count from the top left on every kind. A texture that was drawn into has its first row at the bottom where
// the device says so (DeviceCaps::bottomLeftTargets, as on OpenGL); one from a file always has it at the top.
class IRenderTarget {
public:
    virtual TargetId GetId() const = 0;
    // Of its surfaces; the window's when it has none.
    virtual TextureSize GetSize() const = 0;

    virtual void SetClearColor(math3d::Color32 color) = 0;
    virtual math3d::Color32 GetClearColor() const = 0;
    // It is cleared before the first draw of each frame, unless this is switched off.
    virtual void SetAutoClear(bool on) = 0;
    // Once more, although this frame has done so.
    virtual void RequestClear() = 0;

    // An empty one means the whole target.
    virtual const Viewport &GetViewport() const = 0;
    virtual void SetViewport(const Viewport &viewport) = 0;

    // The first one; empty when it has none, like the back buffer.
    virtual std::shared_ptr<rm::KVResource> GetColorSurface() const = 0;
    virtual image::PixelFormat GetDepthFormat() const = 0;
    // Both borrow a depth buffer, which this target then leaves to others to clear. False on the back buffer, and when
    // the other has no depth to give.
    virtual bool SetDepthTexture(ITexture *texture) = 0;
    virtual bool ShareDepthSurface(TargetId other) = 0;

protected:
    ~IRenderTarget() = default;
};

} // namespace kivo::render
