#pragma once

#include "engine/gl/GL.h"

#include <vector>

namespace kivo::device {

// The part of a render target that the render thread owns, because contexts do not share framebuffers.
class GLFramebuffer {
public:
    struct Attachment {
        gl::GLenum point;
        gl::GLuint name;
        gl::GLenum textureTarget; // 0: a renderbuffer
        uint32_t level;
    };

    GLFramebuffer() = default;
    ~GLFramebuffer();
    GLFramebuffer(const GLFramebuffer &) = delete;
    GLFramebuffer &operator=(const GLFramebuffer &) = delete;

    // Call before the framebuffer is passed to the render thread.
    void Attach(const Attachment &attachment) { attachments_.push_back(attachment); }

    // Creates the GL framebuffer if necessary. Returns false and logs an error if OpenGL cannot draw to it.
    bool Commit();
    gl::GLuint GetName() const { return name_; }

private:
    std::vector<Attachment> attachments_;
    gl::GLuint name_ = 0;
};

} // namespace kivo::device
