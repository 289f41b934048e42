#pragma once

#include "engine/framework/Thread.h"
#include "engine/gl/GL.h"

#include <atomic>
#include <condition_variable>
#include <deque>
#include <mutex>

namespace kivo::device {

// Waits until the GPU is through with each frame, and then tells the resource manager that what the frame used may be
// written again.
class CommitDoneThread {
public:
    CommitDoneThread() = default;
    // Frames that the GPU is not through with by then are not reported any more.
    ~CommitDoneThread();

    // The thread takes the context over. False when it cannot be started.
    bool Start(uint32_t context);
    // Behind all work of the frame, on the thread that draws.
    void AddFrame(uint32_t number);

private:
    struct Frame {
        gl::GLsync fence;
        uint32_t number;
    };

    void Run();
    bool Await(gl::GLsync fence) const;

    sys::Thread thread_;
    uint32_t context_ = 0;
    std::atomic<bool> stopping_ = false;
    std::mutex mutex_; // for the queue
    std::condition_variable changed_;
    std::deque<Frame> frames_;
};

} // namespace kivo::device
