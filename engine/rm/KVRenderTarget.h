#pragma once

#include "engine/rm/IFeedbackResolver.h"
#include "engine/rm/RenderSurfaceImpl.h"

#include <vector>

namespace kivo::rm {

class KVResource;

// Surfaces that are drawn to together. Keeps them alive. Created by the resource manager.
class KVRenderTarget {
public:
    using Surface = std::shared_ptr<KVResource>;

    KVRenderTarget(std::unique_ptr<RenderTargetImpl> impl, std::vector<Surface> colors, Surface depth, Surface stencil)
        : colors_(std::move(colors)), depth_(std::move(depth)), stencil_(std::move(stencil)), impl_(std::move(impl)) {}

    // Commits all surfaces to the frame that is being recorded.
    void Commit();

    RenderTargetImpl *GetImpl() const { return impl_.get(); }
    // Replaces textures that are read while they are drawn into. Not owned. Null by default.
    void SetFeedbackResolver(IFeedbackResolver *resolver) { feedbackResolver_ = resolver; }
    IFeedbackResolver *GetFeedbackResolver() const { return feedbackResolver_; }
    const std::vector<Surface> &GetColors() const { return colors_; }
    const Surface &GetDepth() const { return depth_; }
    const Surface &GetStencil() const { return stencil_; }
    uint32_t GetWidth() const { return impl_->GetWidth(); }
    uint32_t GetHeight() const { return impl_->GetHeight(); }

private:
    std::vector<Surface> colors_;
    Surface depth_;
    Surface stencil_;
    IFeedbackResolver *feedbackResolver_ = nullptr;
    std::unique_ptr<RenderTargetImpl> impl_; // must be deleted before the surfaces
};

} // namespace kivo::rm
