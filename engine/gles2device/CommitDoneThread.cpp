#include "engine/gles2device/CommitDoneThread.h"

#include "engine/common/log/LogPrint.h"
#include "engine/gl/GLContextMgr.h"
#include "engine/rm/ResourceManager.h"

namespace kivo::device {

using namespace gl;

namespace {

constexpr GLuint64 kWait = 50'000'000; // ns; then the thread checks whether it has to stop

// Returns false if the thread has to stop.
bool Await(GLsync fence, const std::stop_token &stop) {
    while (!stop.stop_requested()) {
        switch (glClientWaitSync(fence, GL_SYNC_FLUSH_COMMANDS_BIT, kWait)) {
        case GL_TIMEOUT_EXPIRED:
            continue;
        case GL_WAIT_FAILED:
            common::LogError("glClientWaitSync GL_WAIT_FAILED");
            glGetError();
            return true; // otherwise the resources of the frame would stay locked
        default:
            return true;
        }
    }
    return false;
}

} // namespace

bool CommitDoneThread::Start(uint32_t context) {
    return thread_.Start([this, context](std::stop_token stop) { Run(context, stop); });
}

void CommitDoneThread::AddFrame(uint32_t number) {
    const GLsync fence = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
    glFlush(); // otherwise the other context might wait forever
    frames_.Push({fence, number});
}

void CommitDoneThread::Run(uint32_t context, std::stop_token stop) {
    GLContextMgr &contexts = GLContextMgr::Instance();
    contexts.MakeCurrent(context);
    while (const std::optional<Frame> frame = frames_.Take(stop)) {
        const bool done = Await(frame->fence, stop);
        glDeleteSync(frame->fence);
        if (done) rm::ResourceManager::Instance().ProcessCommits(frame->number);
    }
    for (const Frame &frame : frames_.TakeAll()) glDeleteSync(frame.fence);
    contexts.MakeCurrent(0);
    contexts.DestroyContext(context);
}

} // namespace kivo::device
