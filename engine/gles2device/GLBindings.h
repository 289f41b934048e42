#pragma once

#include "engine/gl/GLContextMgr.h"

// Binds what the calling thread's context has not bound yet. Hot: an unchanged binding costs a comparison. Nothing
// happens on a thread without a context.

namespace kivo::device {

// GL_ARRAY_BUFFER, GL_ELEMENT_ARRAY_BUFFER
void BindBuffer(gl::GLenum target, gl::GLuint buffer);
// The unit is the active one afterwards.
void BindTexture(uint32_t unit, gl::GLenum target, gl::GLuint texture);
// GL_FRAMEBUFFER stands for both others.
void BindFramebuffer(gl::GLenum target, gl::GLuint framebuffer);
void UseProgram(gl::GLuint program);

// Where a vertex attribute comes from: the buffer, or ordinary memory when its name is 0.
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
// Enables the locations whose bits are set, and no others.
void EnableAttribs(uint64_t locations);

} // namespace kivo::device
