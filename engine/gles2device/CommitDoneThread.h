#pragma once

#include "engine/framework/WorkQueue.h"
#include "engine/gl/GL.h"
#include "platform/Worker.h"

namespace kivo::device {

// Waits until the GPU has finished each frame, and then tells the resource manager that it may write to the resources
// of that frame again. Frames that are still unfinished when the thread ends are not reported.
class CommitDoneThread {
public:
    // The thread takes ownership of the context. Returns false if the thread cannot be started.
    bool Start(uint32_t context);
    // Call after all GL commands of the frame, on the render thread.
    void AddFrame(uint32_t number);

private:
    struct Frame {
        gl::GLsync fence;
        uint32_t number;
    };

    void Run(uint32_t context, std::stop_token stop);

    framework::WorkQueue<Frame> frames_;
    platform::Worker thread_; // must be the last member, so that it stops before the queue is destroyed
};

} // namespace kivo::device
