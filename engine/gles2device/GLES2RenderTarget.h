#pragma once

#include "engine/gles2device/GLFramebuffer.h"
#include "engine/rm/RenderSurfaceImpl.h"

namespace kivo::device {

class GLES2RenderSurface;

// A render target with a GL framebuffer. Contexts do not share framebuffers. So if the target is initialized on another
// thread, the render thread creates the framebuffer when it is first bound.
class GLES2RenderTarget final : public rm::RenderTargetImpl {
public:
    ~GLES2RenderTarget() override;

    bool Initialize(std::span<rm::RenderSurfaceImpl *const> colors, rm::RenderSurfaceImpl *depth,
                    rm::RenderSurfaceImpl *stencil) override;

    // Stays valid until all commands that were recorded during the target's lifetime have run.
    GLFramebuffer &GetFramebuffer() const { return *framebuffer_; }

private:
    bool Attach(gl::GLenum point, const GLES2RenderSurface &surface, const char *use);
    bool AttachDepth(const GLES2RenderSurface &surface);
    bool AttachStencil(const GLES2RenderSurface &surface);

    std::unique_ptr<GLFramebuffer> framebuffer_ = std::make_unique<GLFramebuffer>();
};

} // namespace kivo::device
