#pragma once

#include "engine/gl/GL.h"
#include "engine/rm/RenderSurfaceImpl.h"

#include <vector>

namespace kivo::device {

class GLES2RenderSurface;

// A framebuffer. Contexts do not share those: one that is initialised on another thread is made when the thread that
// draws first binds it.
class GLES2RenderTarget final : public rm::RenderTargetImpl {
public:
    ~GLES2RenderTarget() override;

    bool Initialize(std::span<rm::RenderSurfaceImpl *const> colours, rm::RenderSurfaceImpl *depth,
                    rm::RenderSurfaceImpl *stencil) override;

    // The thread that draws, before it binds the target.
    void Commit();
    gl::GLuint GetFramebuffer() const { return framebuffer_; }

private:
    struct Attachment {
        gl::GLenum point;
        gl::GLuint name;
        gl::GLenum textureTarget; // 0: a renderbuffer
        uint32_t level;
    };

    bool Attach(gl::GLenum point, const GLES2RenderSurface &surface, const char *use);
    bool AttachDepth(const GLES2RenderSurface &surface);
    bool AttachStencil(const GLES2RenderSurface &surface);
    bool Build();

    std::vector<Attachment> attachments_;
    gl::GLuint framebuffer_ = 0;
};

} // namespace kivo::device
