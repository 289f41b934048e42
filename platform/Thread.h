#pragma once

#include <cstddef>
#include <cstdint>

namespace platform {

using ThreadEntry = int32_t (*)(void *argument);

// A running or finished thread, until JoinThread or DetachThread gives it up. 0 is no thread.
using ThreadHandle = uintptr_t;

enum class ThreadPriority {
    Normal,
    Background, // yields the processor to normal threads; any thread may go there and come back
};

// 0 when the system has no thread left. A stack size of 0 is the system's default. Whoever wants the id, as
// CurrentThreadId answers on that thread, waits until the thread has its first turn.
ThreadHandle StartThread(ThreadEntry entry, void *argument, size_t stackSize = 0, uint32_t *id = nullptr);
// Waits until the thread has ended; false for a thread that waits for itself.
bool JoinThread(ThreadHandle thread, int32_t *exitCode = nullptr);
bool DetachThread(ThreadHandle thread);
bool SetThreadPriority(ThreadHandle thread, ThreadPriority priority);
bool SetThreadAffinity(ThreadHandle thread, uint32_t processors); // a bit for each that it may run on
// Ends the calling thread as if its entry had returned 0.
[[noreturn]] void EndThread();

// The system's number of the calling thread: what debuggers and /proc show. Cheap.
uint32_t CurrentThreadId();

} // namespace platform
