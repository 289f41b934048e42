#pragma once

#include "engine/gl/GLContextMgr.h"

// Wrappers that skip the GL call if the calling thread's context already has this binding. Hot path: an unchanged
// binding costs one comparison. On a thread without a context, they do nothing.

namespace kivo::device {

// `target` is GL_ARRAY_BUFFER or GL_ELEMENT_ARRAY_BUFFER.
void BindBuffer(gl::GLenum target, gl::GLuint buffer);
// Also makes `unit` the active texture unit.
void BindTexture(uint32_t unit, gl::GLenum target, gl::GLuint texture);
// GL_FRAMEBUFFER binds for both reading and drawing.
void BindFramebuffer(gl::GLenum target, gl::GLuint framebuffer);
void UseProgram(gl::GLuint program);

// Where a vertex attribute is read from: a GL buffer, or main memory if `buffer` is 0.
struct AttribSource {
    gl::GLuint buffer;
    gl::GLint count;
    gl::GLenum type;
    bool normalized;
    gl::GLsizei stride;
    const void *pointer; // or the offset in the buffer
};
void SetAttribSource(uint32_t location, const AttribSource &source);
void SetAttribDivisor(uint32_t location, uint32_t divisor);
// Enables the locations whose bits are set, and disables all others.
void EnableAttribs(uint64_t locations);

} // namespace kivo::device
