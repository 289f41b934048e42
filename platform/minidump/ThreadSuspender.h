#pragma once

#include <cstdint>
#include <ucontext.h>

namespace platform::minidump {

struct Registers {
    const ucontext_t *all = nullptr; // null if only the two values below are known
    uint64_t stack = 0;
    uint64_t instruction = 0;
};

Registers FromContext(const ucontext_t &context);

// Suspends threads of this process, one with each call of Suspend. They wait in a signal handler until this object is
// destroyed.
class ThreadSuspender {
public:
    ThreadSuspender();
    ~ThreadSuspender(); // lets the threads continue
    Registers Suspend(int thread);
};

} // namespace platform::minidump
