#pragma once

#include "engine/device/RenderCommandRing.h"

#include <condition_variable>
#include <cstring>

// Support for a render thread that does all drawing. Other threads enqueue work, which runs in the same order:
//
//     EnqueueRenderCommand("DeleteObject", [name] { gl::glDeleteFramebuffers(1, &name); });
//
// A command must own what it uses: values and shared pointers. It may hold the last reference. It may also point to
// resources that a draw of its frame has committed, and to objects that are themselves deleted by a command. Recording
// a command does not allocate memory. Commands must not lock or write resources (rm::KVResource), because a thread that
// has locked one may be waiting for the command.

namespace kivo::device {

// Both must be called on the main thread. If the render thread cannot be started, logs an error and returns false. All
// work then runs immediately.
bool SetRenderThreadEnabled(bool enable);
// Returns after all recorded commands have run and the thread has ended.
void StopRenderThread();

// The ring buffer with the recorded commands.
RenderCommandRing &GetRenderCommandRing();
// Returns whether work from the calling thread is recorded. Otherwise it runs immediately: if there is no render
// thread, or if this is the render thread.
bool IsRecordingCommands();

template <class Work>
void EnqueueRenderCommand(const char *name, Work work) {
    if (!IsRecordingCommands() || !Record(GetRenderCommandRing(), name, work)) work();
}

// Enqueues work with its own data. `fill` writes the data immediately, and must not enqueue commands. `work` gets the
// data later, at the same address, so it may contain any type. The command may be delayed until the next command
// without data, such as the end of the frame or a flush. Hot path.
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

// Enqueues work on bytes that only have to be valid during this call. They are only copied if the work is recorded.
template <class Work>
void EnqueueUpload(const char *name, const void *bytes, size_t size, Work work) {
    if (!IsRecordingCommands()) return work(bytes);
    if (!bytes) return EnqueueRenderCommand(name, [work = std::move(work)]() mutable { work(nullptr); });
    auto copy = [&](std::byte *to) { std::memcpy(to, bytes, size); };
    EnqueueRenderCommand(name, size, copy, std::move(work));
}

// Returns after all commands that were recorded before have run.
void FlushRenderCommands();

// Lets a thread wait for the render thread. BeginFence marks the current end of the recorded commands.
class FRenderCommandFence {
public:
    void BeginFence();
    // Waits until the render thread has reached all marks except the last `target`.
    void Wait(uint32_t target = 0);

private:
    std::mutex mutex_;
    std::condition_variable reached_;
    uint32_t left_ = 0;
};

} // namespace kivo::device
