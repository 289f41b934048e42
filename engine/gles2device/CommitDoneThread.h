#pragma once

#include "engine/framework/WorkQueue.h"
#include "engine/gl/GL.h"
#include "platform/Worker.h"

namespace kivo::device {

// Waits until the GPU is through with each frame, and then tells the resource manager that what the frame used may be
// written again. Frames that the GPU is not through with at its end are not reported any more.
class CommitDoneThread {
public:
    // The thread takes the context over. False when it cannot be started.
    bool Start(uint32_t context);
    // Behind all work of the frame, on the thread that draws.
    void AddFrame(uint32_t number);

private:
    struct Frame {
        gl::GLsync fence;
        uint32_t number;
    };

    void Run(uint32_t context, std::stop_token stop);

    framework::WorkQueue<Frame> frames_;
    platform::Worker thread_; // last: it ends first
};

} // namespace kivo::device
