/*
 * Builds a framebuffer from attachments recorded beforehand and hands its deletion to the render
 * thread. Attach can run anywhere, but a framebuffer belongs to one context, so the GL object is
 * made by Commit, in the context that draws. A second Commit finds the name and returns at once.
 */
#include "engine/gles2device/GLFramebuffer.h"

#include "engine/common/log/LogPrint.h"
#include "engine/gl/GLEnumName.h"
#include "engine/gles2device/GLBindings.h"
#include "engine/gles2device/GLThread.h"

namespace kivo::device {

using namespace gl;

GLFramebuffer::~GLFramebuffer() { DeleteGLObject(GLObject::Framebuffer, name_); }

bool GLFramebuffer::Commit() {
    if (name_) return true;
    // Building needs the framebuffer bound, so the current bindings are kept here and restored
    // before the status is judged.
    const GLStateCache &bound = *GLContextMgr::GetCurrentStateCache();
    const GLuint read = bound.readFramebuffer, draw = bound.drawFramebuffer;
    glGenFramebuffers(1, &name_);
    BindFramebuffer(GL_FRAMEBUFFER, name_);
    std::vector<GLenum> outputs; // color attachments, in the order of the shader's outputs
    for (const Attachment &attachment : attachments_) {
        if (attachment.textureTarget)
            glFramebufferTexture2D(GL_FRAMEBUFFER, attachment.point, attachment.textureTarget, attachment.name,
                                   GLint(attachment.level));
        else
            glFramebufferRenderbuffer(GL_FRAMEBUFFER, attachment.point, GL_RENDERBUFFER, attachment.name);
        // GL_DEPTH_ATTACHMENT lies just above the color points and GL_DEPTH_STENCIL_ATTACHMENT
        // below them, so both fail this test.
        const bool isColor = attachment.point >= GL_COLOR_ATTACHMENT0 && attachment.point < GL_DEPTH_ATTACHMENT;
        if (isColor) outputs.push_back(attachment.point);
    }
    // A target with depth alone gets GL_NONE, for drawing and for reading below.
    if (outputs.empty()) outputs.push_back(GL_NONE);
    glDrawBuffers(GLsizei(outputs.size()), outputs.data());
    glReadBuffer(outputs[0]);

    const GLenum status = glCheckFramebufferStatus(GL_FRAMEBUFFER);
    BindFramebuffer(GL_READ_FRAMEBUFFER, read);
    BindFramebuffer(GL_DRAW_FRAMEBUFFER, draw);
    if (status == GL_FRAMEBUFFER_COMPLETE) return true;
    common::LogError("Init FrameBufferObject failed: 0x%04x(%s)", status, GLEnumName(status));
    return false;
}

} // namespace kivo::device
