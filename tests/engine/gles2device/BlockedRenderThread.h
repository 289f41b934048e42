#pragma once

#include "engine/device/RenderThread.h"

#include <future>

namespace kivo::device {

// As long as the object exists, the render thread (if there is one) runs no commands that are recorded later.
class BlockedRenderThread {
public:
    BlockedRenderThread() {
        if (IsRecordingCommands()) EnqueueRenderCommand("Test", [gone = gone_.get_future()] { gone.wait(); });
    }
    ~BlockedRenderThread() { gone_.set_value(); }

private:
    std::promise<void> gone_;
};

} // namespace kivo::device
