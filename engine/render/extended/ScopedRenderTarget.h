#pragma once

#include "engine/render/ID3DDevice.h"
#include <string_view>

namespace kivo::render {

class RenderTarget;
struct PipelineTargetDesc;

// For a pass that draws to another target than the view's. The destructor binds the view's target and viewport again.
class [[nodiscard]] ScopedRenderTarget {
public:
    // Returns the post-process target of that name. Null if no stage reads it.
    static PipelineTargetDesc *FindInUse(std::string_view name);

    ScopedRenderTarget();
    ~ScopedRenderTarget();
    ScopedRenderTarget(const ScopedRenderTarget &) = delete;

    // Binds a post-process target, clears its colors to 0, and sets the viewport to the part that the view has in the
    // window. With `sceneDepth` the target gets the view's multisampling, and its current depth if both have the same
    // size.
    bool BindMask(PipelineTargetDesc &mask, bool sceneDepth) const;
    // The view's viewport, in pixels of the window.
    const Viewport &GetViewport() const { return viewport_; }

private:
    RenderTarget *view_;
    Viewport viewport_;
};

} // namespace kivo::render
