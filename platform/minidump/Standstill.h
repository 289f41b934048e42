#pragma once

#include <cstdint>
#include <ucontext.h>

namespace platform::minidump {

struct Registers {
    const ucontext_t *all = nullptr; // else only these two are known
    uint64_t stack = 0;
    uint64_t instruction = 0;
};

Registers FromContext(const ucontext_t &context);

// While it lives, the threads that were stopped wait in the handler of a signal, one thread for each Stop.
class Standstill {
public:
    Standstill();
    ~Standstill(); // they go on
    Registers Stop(int thread);
};

} // namespace platform::minidump
