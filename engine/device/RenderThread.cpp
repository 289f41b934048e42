#include "engine/device/RenderThread.h"

#include "engine/common/log/LogPrint.h"
#include "engine/framework/Thread.h"

namespace kivo::device {
namespace {

sys::Thread g_thread;
std::atomic<bool> g_running = false;
thread_local bool t_isRenderThread = false;

int32_t RenderThreadMain(void *) {
    t_isRenderThread = true;
    GetRenderCommandRing().Run();
    return 0;
}

} // namespace

RenderCommandRing &GetRenderCommandRing() {
    // Never deleted, because threads may record until the process ends.
    static RenderCommandRing &ring = *new RenderCommandRing;
    return ring;
}

bool IsRecordingCommands() { return g_running.load(std::memory_order_acquire) && !t_isRenderThread; }

bool SetRenderThreadEnabled(bool enable) {
    if (enable == g_running) return true;
    if (!enable) {
        StopRenderThread();
        return true;
    }
    RenderCommandRing &ring = GetRenderCommandRing();
    if (!g_thread.Start(RenderThreadMain, nullptr)) {
        common::LogError("Cannot start the render thread, so the game draws without it");
        return false;
    }
    ring.Open();
    return g_running = true;
}

void StopRenderThread() {
    if (!g_running) return;
    GetRenderCommandRing().Close();
    g_thread.Join();
    g_running = false;
}

void FlushRenderCommands() {
    if (!IsRecordingCommands()) return;
    FRenderCommandFence fence;
    fence.BeginFence();
    fence.Wait();
}

void FRenderCommandFence::BeginFence() {
    {
        std::lock_guard lock(mutex_);
        ++left_;
    }
    EnqueueRenderCommand("FenceCommand", [this] {
        // Notify while holding the lock, because the waiting thread may destroy the fence immediately afterwards.
        std::lock_guard lock(mutex_);
        --left_;
        reached_.notify_all();
    });
}

void FRenderCommandFence::Wait(uint32_t target) {
    std::unique_lock lock(mutex_);
    reached_.wait(lock, [&] { return left_ <= target; });
}

} // namespace kivo::device
