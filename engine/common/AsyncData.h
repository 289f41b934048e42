#pragma once

#include "engine/framework/SharedString.h"

#include <atomic>
#include <cstdint>

namespace kivo {
class SharedObject;
}

namespace kivo::common {

// In this order the loader takes the tasks that wait. Scripts use the numbers.
enum class AsyncPriority : int32_t { None = 0, Low = 1, Mid = 2, High = 3 };

// One piece of loading work. The submitter keeps the task and polls GetProgress, unless autoRelease is set.
class AsyncData {
public:
    virtual ~AsyncData() = default;
    // 1 while it waits or runs, 0 when done, negative after a failure.
    virtual int32_t GetProgress() = 0;
    virtual void StartLoad() = 0;
    // On the loader thread.
    virtual void Execute() = 0;
    virtual void Release() = 0;
    virtual bool IsFor(const void *object) const = 0;
    virtual SharedObject *GetResource() { return nullptr; }
    virtual SharedString GetName() const = 0;

    bool autoRelease = false; // the loader releases the task after running it
    AsyncPriority priority = AsyncPriority::None;
    int32_t sequence = -1;              // given by the loader: equal priorities run in the order of their submission
    std::atomic<bool> cancelled{false}; // set while the task runs; a long one looks at it now and then
};

} // namespace kivo::common
