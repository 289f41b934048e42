/*
 * Loads a resource once, however many threads ask for it, and deletes it after its last reference.
 * The thread that moves the state from New to Loading runs Load, then Settle publishes the result
 * and wakes the waiting threads. Nothing here sets the state back to New, so a failure is final
 * for this object.
 */
#include "engine/loading/SharedObject.h"

#include "engine/common/CallStack.h"
#include "engine/common/log/LogPrint.h"
#include "engine/framework/Thread.h"
#include "engine/loading/IAsyncLoader.h"
#include "engine/utils/profiling/IMemProfiler.h"

namespace kivo {

using common::g_interfaces;
using common::LogPrint;

bool SharedObject::EnsureLoaded() {
    LoadState before = LoadState::New;
    // If the exchange fails, it puts the actual state into before, so a Failed resource returns
    // false here without another attempt.
    if (!state_.compare_exchange_strong(before, LoadState::Loading, std::memory_order_acq_rel))
        return before == LoadState::Loading ? WaitForOtherThread() : before == LoadState::Loaded;
    loadingThread_.store(sys::CurrentThreadId(), std::memory_order_relaxed);

    LogPrint(-10, "Begin Load [%s]", name_.c_str());
    utils::IMemProfiler *profiler = g_interfaces.memProfiler;
    if (profiler)
        profiler->BeginLoad(name_.c_str(),
                            type_ == ResType::Texture ? utils::MemLoadKind::Texture : utils::MemLoadKind::SharedObject);
    int32_t code = Load();
    LogPrint(-10, "End Load [%s] (code %d)", name_.c_str(), code);
    if (code < 0) {
        if (profiler) profiler->AbortLoad();
        Settle(code);
        return false;
    }
    // Must be written before Settle, after which other threads may read it.
    if (profiler) loadedSize_ = profiler->EndLoad();
    Settle(0);
    OnLoaded(loadedSize_);
    return true;
}

void SharedObject::Settle(int32_t code) {
    loadCode_ = code;
    state_.store(code < 0 ? LoadState::Failed : LoadState::Loaded, std::memory_order_release);
    // Wakes threads that wait on state_ itself because there is no loader. OnResSettled wakes
    // those that wait in the loader.
    state_.notify_all();
    if (g_interfaces.asyncLoader) g_interfaces.asyncLoader->OnResSettled();
}

bool SharedObject::WaitForOtherThread() {
    // The loading thread must not wait, because only it can settle the resource. If A loads B and
    // B needs A, A is still Loading here, and the inner call returns false.
    if (GetLoadingThread() != sys::CurrentThreadId()) {
        if (g_interfaces.asyncLoader)
            g_interfaces.asyncLoader->WaitResTask(this);
        else
            state_.wait(LoadState::Loading, std::memory_order_acquire);
    }
    // The file contains itself, possibly through other files.
    if (!IsSettled()) common::LogError("Resource [%s] needs itself to load", name_.c_str());
    return GetLoadState() == LoadState::Loaded;
}

void SharedObject::Release() {
    if (Count(-1) == 0) Destroy();
}

void SharedObject::Destroy() {
    // May block, because RemoveTasksFor waits for running tasks to end.
    if (game::IAsyncLoader *loader = taskLoader.load(std::memory_order_acquire)) loader->RemoveTasksFor(this);
    delete this;
}

void SharedObject::OnRefCountChanged(int32_t before, int32_t after) {
    constexpr size_t shownFrames = 6;
    constexpr size_t ownFrames = 2; // this function, and the one that changes the count
    LogPrint(common::LogLevel::Info, "RefCountStackTrace [%s] [%d->%d]", name_.c_str(), before, after);
    common::CallStack stack(shownFrames, ownFrames);
    for (const common::CallStack::Frame &frame : stack.GetFrames()) {
        if (frame.symbol.empty())
            LogPrint(common::LogLevel::Info, "  %08lx", frame.address);
        else
            LogPrint(common::LogLevel::Info, "  %s", frame.symbol.c_str());
    }
}

} // namespace kivo
