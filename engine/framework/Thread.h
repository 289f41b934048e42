#pragma once

#include <cstddef>
#include <cstdint>

namespace kivo::sys {

using ThreadEntry = int32_t (*)(void *argument);

// A thread that needs a priority, or whose id others ask for; all others are a platform::Worker. The object belongs to
// the thread that drives it; its destruction neither waits for the started thread nor ends it.
class Thread {
public:
    Thread() = default;
    ~Thread() { Close(); }
    Thread(const Thread &) = delete;
    Thread &operator=(const Thread &) = delete;

    // False when a thread is held already or the system refuses. The argument must live as long as the entry uses it.
    bool Start(ThreadEntry entry, void *argument, size_t stackSize = 0);
    // Waits until the thread has ended and lets go of it; false when there is none.
    bool Join();
    // Lets go of the thread, which runs on. 0 when there is none.
    int32_t Close();
    // Levels 0 to 2 give way to everything at level 3, where a thread starts. The loader changes its level by task.
    bool SetPriority(int32_t level);

    // The system's id, known as soon as Start returns; 0 when no thread is held.
    uint32_t GetId() const { return id_; }

private:
    uintptr_t handle_ = 0;
    uint32_t id_ = 0;
};

// The system's id of the calling thread.
uint32_t CurrentThreadId();

} // namespace kivo::sys
