#pragma once

#include "engine/common/SharedString.h"

#include <atomic>
#include <cstdint>

namespace kivo {
class SharedObject;
}

namespace kivo::common {

// In this order the loader takes the tasks that wait. Scripts use the numbers up to 3.
enum class AsyncPriority : int32_t { None = 0, Low = 1, Mid = 2, High = 3, Unset = 4 };

// One piece of loading work. The submitter keeps the task, polls GetProgress and ends with Release; with autoRelease
// set the loader does that last step and the submitter forgets the task.
class AsyncData {
public:
    // Above 0 until it has run, then 0 or, after a failure, negative.
    virtual int32_t GetProgress() = 0;
    // Hands the task to the loader.
    virtual void StartLoad() = 0;
    // On the loader thread.
    virtual void Execute() = 0;
    // Safe at any moment: takes the task from the loader first and so waits for a run that has begun.
    void Release();
    // Lets go of what the game has queued for the task, and of the task in the loader.
    void Cancel();

    // Both are asked under the loader's lock.
    virtual bool IsFor(const void *object) const = 0;
    virtual SharedString GetName() const = 0;
    // Borrowed from the task.
    virtual SharedObject *GetResource() { return nullptr; }

    bool autoRelease = false;
    AsyncPriority priority = AsyncPriority::Unset;
    std::atomic<bool> cancelled = false; // a long run looks at it now and then

    // What the loader thread may not do itself it leaves to the main thread, which does it in the same order and takes
    // its time. A task is done only when all is done that it has left, but for somebody who stands and waits for it.
    static inline std::atomic<uint32_t> leftWork = 0, finishedWork = 0;
    bool HasWorkLeft() const { return !isWaitedFor && int32_t(awaitedWork - finishedWork) > 0; }

    // The loader's.
    uint32_t awaitedWork = 0; // all that had been left when it had run
    std::atomic<bool> isWaitedFor = false;
    int32_t sequence = -1; // equal priorities run in the order of their submission
    bool isQueued = false;
    std::atomic<bool> isRunning = false; // or the loader still looks at it

protected:
    AsyncData() = default;
    virtual ~AsyncData() = default;

    virtual void Destroy() { delete this; }
};

} // namespace kivo::common
