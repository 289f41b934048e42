/*
 * Draws go to an offscreen framebuffer with multisampled color and depth-stencil renderbuffers,
 * and the finished image is copied from there to the window. SetSamples creates the objects, FitTo
 * gives them new storage when the window changes size, and Resolve makes the copy at the end of a
 * frame. A framebuffer_ of 0 means that there is no multisampling, and FitTo and Resolve then do
 * nothing.
 */
#include "engine/gl/MultisampleBuffer.h"

#include "engine/gl/GLLog.h"

#include <algorithm>
#include <utility>

namespace kivo::gl {

uint8_t MultisampleBuffer::SetSamples(uint8_t samples, platform::Size window) {
    Release();
    if (samples < 2) return samples;
    GLint most = 0;
    glGetIntegerv(GL_MAX_SAMPLES, &most);
    samples_ = std::min<GLsizei>(samples, most);
    glGenRenderbuffers(1, &color_);
    glGenRenderbuffers(1, &depth_);
    glGenFramebuffers(1, &framebuffer_);
    FitTo({std::max(window.width, 1), std::max(window.height, 1)}); // a minimized window has no size
    GLint given = 0;
    // The driver may round the number up, and FitTo may have halved it, so this asks the
    // framebuffer that Store left bound.
    glGetIntegerv(GL_SAMPLES, &given);
    return uint8_t(std::max(given, 1));
}

void MultisampleBuffer::Release() {
    glBindFramebuffer(GL_FRAMEBUFFER, 0);
    if (!framebuffer_) return;
    glDeleteFramebuffers(1, &framebuffer_);
    glDeleteRenderbuffers(1, &color_);
    glDeleteRenderbuffers(1, &depth_);
    *this = {};
}

void MultisampleBuffer::FitTo(platform::Size window) {
    if (!framebuffer_ || window == platform::Size{} || std::exchange(size_, window) == window) return;
    // There may not be enough memory for this many samples in a large window.
    while (!Store(samples_) && samples_) {
        GLLogWarning("Not enough memory for %d samples per pixel.", samples_);
        // From 8 this goes to 4, 2, 1 and 0, where 0 asks for plain storage as the last try. The
        // lower number is kept for later sizes.
        samples_ /= 2;
    }
}

bool MultisampleBuffer::Store(GLsizei samples) {
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer_);
    auto attach = [&](GLenum point, GLuint picture, GLenum format) {
        glBindRenderbuffer(GL_RENDERBUFFER, picture);
        glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, format, size_.width, size_.height);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, point, GL_RENDERBUFFER, picture);
    };
    attach(GL_COLOR_ATTACHMENT0, color_, GL_RGB8); // no alpha, like the window
    attach(GL_DEPTH_STENCIL_ATTACHMENT, depth_, GL_DEPTH24_STENCIL8);
    return glCheckFramebufferStatus(GL_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE;
}

void MultisampleBuffer::Resolve() const {
    if (!framebuffer_) return;
    glBindFramebuffer(GL_READ_FRAMEBUFFER, framebuffer_);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
    const bool scissors = glIsEnabled(GL_SCISSOR_TEST);
    // The scissor test would cut both the clear and the blit to its rectangle.
    glDisable(GL_SCISSOR_TEST);
    glClearColor(0, 0, 0, 0);
    glClear(GL_COLOR_BUFFER_BIT); // the window may have grown, and its contents are undefined where nothing is copied
    // Both rectangles are equal because a blit from multisampled storage may not scale.
    glBlitFramebuffer(0, 0, size_.width, size_.height, 0, 0, size_.width, size_.height, GL_COLOR_BUFFER_BIT,
                      GL_NEAREST);
    if (scissors) glEnable(GL_SCISSOR_TEST);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer_);
}

} // namespace kivo::gl
