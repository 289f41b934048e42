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
// For any thread; behind all commands that are recorded. Where the calling one cannot do it, the thread that draws does
// at the end of the frame. Nothing for name 0, and when there is no OpenGL any more.
void DeleteGLObject(GLObject kind, gl::GLuint name);
void DeleteLeftGLObjects();

} // namespace kivo::device
