#include "engine/gles2device/CommitDoneThread.h"

#include "engine/common/log/LogPrint.h"
#include "engine/gl/GLContextMgr.h"
#include "engine/rm/ResourceManager.h"

namespace kivo::device {

using namespace gl;

namespace {

constexpr GLuint64 kWait = 50'000'000; // ns, after which the thread looks whether it shall end

} // namespace

bool CommitDoneThread::Start(uint32_t context) {
    context_ = context;
    auto run = [](void *self) {
        static_cast<CommitDoneThread *>(self)->Run();
        return int32_t(0);
    };
    return thread_.Start(run, this);
}

CommitDoneThread::~CommitDoneThread() {
    {
        std::lock_guard lock(mutex_);
        stopping_ = true;
    }
    changed_.notify_one();
    thread_.Join();
}

void CommitDoneThread::AddFrame(uint32_t number) {
    const GLsync fence = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
    glFlush(); // or the other context would wait for it for ever
    {
        std::lock_guard lock(mutex_);
        frames_.push_back({fence, number});
    }
    changed_.notify_one();
}

void CommitDoneThread::Run() {
    GLContextMgr &contexts = GLContextMgr::Instance();
    contexts.MakeCurrent(context_);
    std::unique_lock lock(mutex_);
    for (;;) {
        changed_.wait(lock, [this] { return stopping_ || !frames_.empty(); });
        if (stopping_) break;
        const Frame frame = frames_.front();
        frames_.pop_front();
        lock.unlock();
        const bool done = Await(frame.fence);
        glDeleteSync(frame.fence);
        if (done) rm::ResourceManager::Instance().ProcessCommits(frame.number);
        lock.lock();
    }
    for (const Frame &frame : frames_) glDeleteSync(frame.fence);
    contexts.MakeCurrent(0);
    contexts.DestroyContext(context_);
}

// False when the thread shall end.
bool CommitDoneThread::Await(GLsync fence) const {
    while (!stopping_) {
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

} // namespace kivo::device
