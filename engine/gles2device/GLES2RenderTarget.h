#pragma once

#include "engine/gles2device/GLFramebuffer.h"
#include "engine/rm/RenderSurfaceImpl.h"

namespace kivo::device {

class GLES2RenderSurface;

// A framebuffer. Contexts do not share those: one that is initialised on another thread is made when the thread that
// draws first binds it.
class GLES2RenderTarget final : public rm::RenderTargetImpl {
public:
    ~GLES2RenderTarget() override;

    bool Initialize(std::span<rm::RenderSurfaceImpl *const> colours, rm::RenderSurfaceImpl *depth,
                    rm::RenderSurfaceImpl *stencil) override;

    // Outlives the commands that are recorded while the target lives.
    GLFramebuffer &GetFramebuffer() const { return *framebuffer_; }

private:
    bool Attach(gl::GLenum point, const GLES2RenderSurface &surface, const char *use);
    bool AttachDepth(const GLES2RenderSurface &surface);
    bool AttachStencil(const GLES2RenderSurface &surface);

    std::unique_ptr<GLFramebuffer> framebuffer_ = std::make_unique<GLFramebuffer>();
};

} // namespace kivo::device
