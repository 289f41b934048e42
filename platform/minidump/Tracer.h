#pragma once

#include "platform/minidump/ThreadSuspender.h"

#include <vector>

namespace platform::minidump {

// Like ThreadSuspender, but for the threads of another process, which must allow this one to trace it.
class Tracer {
public:
    Tracer() = default;
    ~Tracer(); // lets the threads continue
    Tracer(const Tracer &) = delete;
    Tracer &operator=(const Tracer &) = delete;

    // The result is valid until the next call. It is empty if the thread cannot be stopped.
    Registers Suspend(int thread);

private:
    std::vector<int> stopped_;
    ucontext_t context_;
};

} // namespace platform::minidump
