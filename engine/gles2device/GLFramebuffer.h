#pragma once

#include "engine/gl/GL.h"

#include <vector>

namespace kivo::device {

// The part of a render target that belongs to the thread that draws: contexts do not share framebuffers.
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

    // Before it is handed over.
    void Attach(const Attachment &attachment) { attachments_.push_back(attachment); }

    // Makes it, unless that was done before. False, with an error in the log, when OpenGL cannot draw there.
    bool Commit();
    gl::GLuint GetName() const { return name_; }

private:
    std::vector<Attachment> attachments_;
    gl::GLuint name_ = 0;
};

} // namespace kivo::device
