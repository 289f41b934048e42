#pragma once

#include <cstddef>
#include <cstdint>

namespace kivo::sys {

using ThreadEntry = int32_t (*)(void *argument);

// A thread with a priority, or with an id that others need. For all other threads, use platform::Worker. This object is
// not thread-safe. Destroying it neither waits for the thread nor ends it.
class Thread {
public:
    Thread() = default;
    ~Thread() { Close(); }
    Thread(const Thread &) = delete;
    Thread &operator=(const Thread &) = delete;

    // Returns false if this object already has a thread, or if the system reports an error. `argument` must be valid as
    // long as `entry` uses it.
    bool Start(ThreadEntry entry, void *argument, size_t stackSize = 0);
    // Waits until the thread has ended, and releases it. Returns false if there is no thread.
    bool Join();
    // Releases the thread, which continues to run. Returns 0 if there is no thread.
    int32_t Close();
    // Threads start at level 3. Levels 0 to 2 have a lower priority. The loader changes its level for each task.
    bool SetPriority(int32_t level);

    // The system's thread id, which is valid as soon as Start returns. 0 if there is no thread.
    uint32_t GetId() const { return id_; }

private:
    uintptr_t handle_ = 0;
    uint32_t id_ = 0;
};

// The system's id of the current thread.
uint32_t CurrentThreadId();

} // namespace kivo::sys
