#pragma once

#include <cstddef>
#include <cstdint>

namespace platform {

using ThreadEntry = int32_t (*)(void *argument);

// A thread, running or finished, until JoinThread or DetachThread is called. 0 means no thread.
using ThreadHandle = uintptr_t;

enum class ThreadPriority {
    Normal,
    Background, // yields the processor to normal threads; can be set and reset at any time
};

// Returns 0 if the system cannot create another thread. A stack size of 0 is the system's default. If `id` is not null,
// waits until the thread is running, and stores the number that CurrentThreadId returns on it.
ThreadHandle StartThread(ThreadEntry entry, void *argument, size_t stackSize = 0, uint32_t *id = nullptr);
// Waits until the thread has ended; false for a thread that waits for itself.
bool JoinThread(ThreadHandle thread, int32_t *exitCode = nullptr);
bool DetachThread(ThreadHandle thread);
bool SetThreadPriority(ThreadHandle thread, ThreadPriority priority);
bool SetThreadAffinity(ThreadHandle thread, uint32_t processors); // a bit for each processor that it may use
// Ends the calling thread as if its entry had returned 0.
[[noreturn]] void EndThread();

// The system's number of the calling thread, as shown by debuggers and /proc. Cheap.
uint32_t CurrentThreadId();

} // namespace platform
