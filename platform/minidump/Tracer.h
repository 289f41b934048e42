#pragma once

#include "platform/minidump/Standstill.h"

#include <vector>

namespace platform::minidump {

// Standstill for the threads of another process, which lets this one trace it.
class Tracer {
public:
    Tracer() = default;
    ~Tracer(); // they go on
    Tracer(const Tracer &) = delete;
    Tracer &operator=(const Tracer &) = delete;

    // Good until the next call. Nothing is known of a thread that cannot be stopped.
    Registers Stop(int thread);

private:
    std::vector<int> stopped_;
    ucontext_t context_;
};

} // namespace platform::minidump
