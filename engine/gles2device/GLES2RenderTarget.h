#pragma once

#include "engine/gl/GL.h"
#include "engine/rm/RenderSurfaceImpl.h"

#include <vector>

namespace kivo::device {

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

    gl::GLuint framebuffer_ = 0;
    std::vector<Attachment> pending_;
};

} // namespace kivo::device
