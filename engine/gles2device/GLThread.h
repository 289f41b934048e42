#pragma once

#include "engine/gl/GLContextMgr.h"

// One thread has the main context and draws. Others may make and fill textures, buffers and programs through contexts
// that share them with the main one.

namespace kivo::device {

// Whether the calling thread is the one that draws.
inline bool OnGLThread() {
    const uint32_t current = gl::GLContextMgr::GetCurrentContextId();
    return current && current == gl::GLContextMgr::Instance().GetMainContextId();
}

// After work on shared objects: the draws that follow will see it. Costs nothing on the thread that draws.
void PublishGLWork();
// The thread that draws, before it does. Hot: one load when nothing was published.
void AwaitPublishedGLWork();

enum class GLObject { Buffer, Texture, Renderbuffer, Framebuffer, Program, Shader };
// For any thread. The one that draws does it, behind all commands that are recorded, or else at the end of its frame:
// its driver may run later what it has asked for, and another context would be ahead. Nothing for name 0, and when
// there is no OpenGL any more.
void DeleteGLObject(GLObject kind, gl::GLuint name);
void DeleteLeftGLObjects();

} // namespace kivo::device
