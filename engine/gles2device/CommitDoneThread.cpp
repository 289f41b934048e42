#include "engine/gles2device/CommitDoneThread.h"

#include "engine/common/log/LogPrint.h"
#include "engine/gl/GLContextMgr.h"
#include "engine/rm/ResourceManager.h"

namespace kivo::device {

using namespace gl;

namespace {

constexpr GLuint64 kWait = 50'000'000; // ns, after which the thread looks whether it shall end

// False when the thread shall end.
bool Await(GLsync fence, const std::stop_token &stop) {
    while (!stop.stop_requested()) {
        switch (glClientWaitSync(fence, GL_SYNC_FLUSH_COMMANDS_BIT, kWait)) {
        case GL_TIMEOUT_EXPIRED:
            continue;
        case GL_WAIT_FAILED:
            common::LogError("glClientWaitSync GL_WAIT_FAILED");
            glGetError();
            return true; // or nobody could ever write to what the frame used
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
    glFlush(); // or the other context would wait for it for ever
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
