#pragma once

#include "engine/device/RenderCommandRing.h"

#include <condition_variable>

// One thread may do all the drawing. The others hand it their work, which it runs in the order it was given in:
//
//     EnqueueRenderCommand("DeleteObject", [name] { g_gl.DeleteFramebuffers(1, &name); });
//
// A command owns what it uses: values and shared pointers. Recording one costs no allocation. Commands neither lock nor
// write resources (rm::KVResource): somebody who holds one may be waiting for them.

namespace kivo::device {

// False, with an error in the log, when the thread cannot be started: all work then runs at once, as without it. For
// the main thread, like the next one.
bool SetRenderThreadEnabled(bool enable);
// Returns when everything that was recorded has run and the thread has ended.
void StopRenderThread();

// The commands that wait for the render thread.
RenderCommandRing &GetRenderCommandRing();
// Whether work that the calling thread hands over is recorded. Without a render thread, and on it, it runs at once.
bool IsRecordingCommands();

template <class Work>
void EnqueueRenderCommand(const char *name, Work work) {
    if (!IsRecordingCommands() || !Record(GetRenderCommandRing(), name, work)) work();
}

// Returns when everything that was recorded before has run.
void FlushRenderCommands();

// Counts marks among the commands that the render thread has not reached yet.
class FRenderCommandFence {
public:
    void BeginFence();
    // Until at most `target` marks are left.
    void Wait(uint32_t target = 0);

private:
    std::mutex mutex_;
    std::condition_variable reached_;
    uint32_t left_ = 0;
};

} // namespace kivo::device
