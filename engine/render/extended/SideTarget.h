#pragma once

#include "engine/render/ID3DDevice.h"
#include <string_view>

namespace kivo::render {

class RenderTarget;
struct PipelineTargetDesc;

// For a pass that leaves the view's target for another: at its end the view's is bound again, with its viewport.
class [[nodiscard]] SideTarget {
public:
    // The post-process target of that name; null while no stage reads it.
    static PipelineTargetDesc *FindInUse(std::string_view name);

    SideTarget();
    ~SideTarget();
    SideTarget(const SideTarget &) = delete;

    // Binds a post-process target, clears its colours to 0, and takes the part of it that the view has of the window.
    // With `sceneDepth` it gets the view's samples, and its depth so far, if it has that size.
    bool BindMask(PipelineTargetDesc &mask, bool sceneDepth) const;
    // The view's, in the window's pixels.
    const Viewport &GetViewport() const { return viewport_; }

private:
    RenderTarget *view_;
    Viewport viewport_;
};

} // namespace kivo::render
