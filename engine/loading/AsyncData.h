#pragma once

#include "engine/common/SharedString.h"

#include <atomic>
#include <cstdint>

namespace kivo {
class SharedObject;
}

namespace kivo::common {

// The loader takes the task with the highest value first. Scripts use the values up to 3.
enum class AsyncPriority : int32_t { None = 0, Low = 1, Mid = 2, High = 3, Unset = 4 };

// A task for the loader thread. The submitter keeps it, polls GetProgress, and finally calls Release. If autoRelease is
// set, the loader calls Release, and the submitter must not use the task after submitting it.
class AsyncData {
public:
    // Returns a positive number until the task has run. Then returns 0, or a negative number if it has failed.
    virtual int32_t GetProgress() = 0;
    // Submits the task to the loader.
    virtual void StartLoad() = 0;
    // Called on the loader thread.
    virtual void Execute() = 0;
    // Can be called at any time. First removes the task from the loader. If the task is running, this waits until it
    // has ended.
    void Release();
    // Removes the events that the game has queued for the task, and removes the task from the loader.
    void Cancel();

    // Both are called while the loader's lock is held.
    virtual bool IsFor(const void *object) const = 0;
    virtual SharedString GetName() const = 0;
    // The task owns the reference.
    virtual SharedObject *GetResource() { return nullptr; }

    bool autoRelease = false;
    AsyncPriority priority = AsyncPriority::Unset;
    std::atomic<bool> cancelled = false; // long tasks should check this from time to time

    // The loader thread leaves some work to the main thread, because it may not do it itself. These count that work.
    // The main thread does it in the same order, and spreads it over several frames. A task is only done when all the
    // work that it has left is finished, unless a thread is blocked until the task ends.
    static inline std::atomic<uint32_t> leftWork = 0, finishedWork = 0;
    bool HasWorkLeft() const { return !isWaitedFor && int32_t(awaitedWork - finishedWork) > 0; }

    // Only used by the loader.
    uint32_t awaitedWork = 0; // value of leftWork after the task has run
    std::atomic<bool> isWaitedFor = false;
    int32_t sequence = -1; // tasks with the same priority run in the order of submission
    bool isQueued = false;
    std::atomic<bool> isRunning = false; // or the loader still accesses it

protected:
    AsyncData() = default;
    virtual ~AsyncData() = default;

    virtual void Destroy() { delete this; }
};

} // namespace kivo::common
