#pragma once

#include "engine/device/RenderCommandRing.h"

#include <condition_variable>
#include <cstring>

// One thread may do all the drawing. The others hand it their work, which it runs in the order it was given in:
//
//     EnqueueRenderCommand("DeleteObject", [name] { g_gl.DeleteFramebuffers(1, &name); });
//
// A command owns what it uses: values and shared pointers, whose last holder it may be. It may also point to what a
// draw of its frame has committed, and to what is itself deleted by a command. Recording one costs no allocation.
// Commands neither lock nor write resources (rm::KVResource): somebody who holds one may be waiting for them.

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

// Work with data of its own: `fill` writes that now, `work` reads it later at the same address, which suits any type.
// `fill` records nothing. The command may wait for the next one of the other kind: a frame's end, a flush. Hot.
template <class Fill, class Work>
void EnqueueRenderCommand(const char *name, size_t size, Fill fill, Work work) {
    const bool isRecording = IsRecordingCommands();
    if (isRecording && Record(GetRenderCommandRing(), name, size, fill, work)) return;
    if (alignas(RenderCommandRing::kAlignment) std::byte small[4096]; !isRecording && size <= sizeof small) {
        fill(small);
        return work(small);
    }
    auto large = std::make_unique_for_overwrite<std::byte[]>(size);
    fill(large.get());
    EnqueueRenderCommand(name, [large = std::move(large), work = std::move(work)]() mutable { work(large.get()); });
}

// Work on bytes that need not outlive the call. They are copied only when it is recorded.
template <class Work>
void EnqueueUpload(const char *name, const void *bytes, size_t size, Work work) {
    if (!IsRecordingCommands()) return work(bytes);
    if (!bytes) return EnqueueRenderCommand(name, [work = std::move(work)]() mutable { work(nullptr); });
    auto copy = [&](std::byte *to) { std::memcpy(to, bytes, size); };
    EnqueueRenderCommand(name, size, copy, std::move(work));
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
