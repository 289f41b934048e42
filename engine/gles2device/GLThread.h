#pragma once

#include "engine/gl/GLContextMgr.h"

// One thread has the main context and draws. The comments in this folder call it the render thread, even if it is the
// main thread. Other threads can create and fill textures, buffers, and programs in contexts that share objects with
// the main one.

namespace kivo::device {

// Returns whether the calling thread has the main context.
inline bool OnGLThread() {
    const uint32_t current = gl::GLContextMgr::GetCurrentContextId();
    return current && current == gl::GLContextMgr::Instance().GetMainContextId();
}

// Call after changing shared objects, so that later draws see the changes. Does nothing on the render thread.
void PublishGLWork();
// Called by the render thread before it draws. Hot path: costs one load if nothing was published.
void AwaitPublishedGLWork();

enum class GLObject { Buffer, Texture, Renderbuffer, Framebuffer, Program, Shader };
// Can be called on any thread. The object is deleted by the render thread, after all recorded commands or at the end of
// its frame: drivers may execute its earlier commands later, and another context could delete the object too soon. Does
// nothing if `name` is 0, or if there is no GL context anymore.
void DeleteGLObject(GLObject kind, gl::GLuint name);
void DeletePendingGLObjects();

} // namespace kivo::device
