/*
 * Passes finished GL work and deletions from other threads to the render thread. PublishGLWork
 * leaves a fence that the render thread waits for, either as a recorded command or through
 * g_fences. Names that cannot be deleted where the command runs collect in g_pendingDeletes until
 * DeletePendingGLObjects.
 */
#include "engine/gles2device/GLThread.h"

#include "engine/device/RenderThread.h"

#include <mutex>
#include <utility>
#include <vector>

namespace kivo::device {
namespace {

struct PendingDelete {
    GLObject kind;
    gl::GLuint name;
};

std::mutex g_mutex; // protects g_pendingDeletes and g_fences
std::vector<PendingDelete> g_pendingDeletes;
std::vector<gl::GLsync> g_fences; // one after each piece of work on another thread
std::atomic<bool> g_published = false;

void Delete(GLObject kind, gl::GLuint name) {
    switch (kind) {
    case GLObject::Buffer:
        return gl::glDeleteBuffers(1, &name);
    case GLObject::Texture:
        return gl::glDeleteTextures(1, &name);
    case GLObject::Renderbuffer:
        return gl::glDeleteRenderbuffers(1, &name);
    case GLObject::Framebuffer:
        return gl::glDeleteFramebuffers(1, &name);
    case GLObject::Program:
        return gl::glDeleteProgram(name);
    case GLObject::Shader:
        return gl::glDeleteShader(name);
    }
}

void Await(gl::GLsync fence) {
    gl::glWaitSync(fence, 0, gl::GL_TIMEOUT_IGNORED); // the GPU waits, not this thread
    gl::glDeleteSync(fence);
}

} // namespace

void PublishGLWork() {
    if (OnGLThread() || !gl::GLContextMgr::GetCurrentContextId()) return;
    const gl::GLsync fence = gl::glFenceSync ? gl::glFenceSync(gl::GL_SYNC_GPU_COMMANDS_COMPLETE, 0) : nullptr;
    // Another context may wait for a fence only once it was flushed, or the wait might not end.
    gl::glFlush();
    if (!fence) return;
    // While commands are recorded, the wait takes its place among them, ahead of draws recorded
    // later.
    if (IsRecordingCommands()) return EnqueueRenderCommand("AwaitGLWork", [fence] { Await(fence); });
    std::lock_guard lock(g_mutex);
    g_fences.push_back(fence);
    g_published.store(true, std::memory_order_release);
}

void AwaitPublishedGLWork() {
    if (!g_published.load(std::memory_order_relaxed)) return;
    // Cleared before the list is taken: a fence added in between sets the flag again, at worst for
    // one needless lock.
    g_published.store(false, std::memory_order_relaxed);
    std::lock_guard lock(g_mutex);
    for (gl::GLsync fence : std::exchange(g_fences, {})) Await(fence);
}

void DeleteGLObject(GLObject kind, gl::GLuint name) {
    if (!name || !gl::GLContextMgr::Instance().GetMainContextId()) return;
    EnqueueRenderCommand("DeleteObject", [kind, name] {
        // Checked when the command runs, not when it is enqueued.
        if (OnGLThread()) return Delete(kind, name);
        std::lock_guard lock(g_mutex);
        g_pendingDeletes.push_back({kind, name});
    });
}

void DeletePendingGLObjects() {
    std::vector<PendingDelete> left;
    {
        // The lock must end with this block, because AwaitPublishedGLWork takes the same mutex.
        std::lock_guard lock(g_mutex);
        left.swap(g_pendingDeletes);
    }
    AwaitPublishedGLWork(); // other threads may still be working on these objects
    for (auto [kind, name] : left) Delete(kind, name);
}

} // namespace kivo::device
