#pragma once

#include <cstdint>
#include <memory>

namespace platform {

enum class CrashSignal { Abort, FloatingPoint, IllegalInstruction, SegmentFault };

// What the system says about a signal: its siginfo_t and its ucontext_t.
struct ExceptionPointers {
    const void *record;
    const void *context;
};

int GetExceptionCode(const ExceptionPointers &pointers);          // the signal's number
uintptr_t GetExceptionAddress(const ExceptionPointers &pointers); // address of the instruction
bool IsStackOverflow(const ExceptionPointers &pointers);

// Copies the pointers to an address that fits into 32 bits. Null if there is no memory.
const ExceptionPointers *CopyToLowMemory(const ExceptionPointers &pointers);

// For failures that raise no signal. Calls `use` with pointers that describe the caller as if it had been aborted. They
// are valid only during the call.
void DescribeCaller(void (*use)(const ExceptionPointers &pointers, void *context), void *context);

// Runs on the failing thread. `reason` is the system's sub-code (FPE_INTDIV and its like).
using CrashHandler = void (*)(CrashSignal signal, int reason, const ExceptionPointers &pointers);

// The handler is called once for each thread that fails; when it returns, the system ends the process.
void CatchCrashSignal(CrashSignal signal, CrashHandler handler);
// Restores the signal's previous handler.
void ReleaseCrashSignal(CrashSignal signal);

// A stack for the signal handlers of one thread. Create and destroy it on that thread.
class SignalStack {
public:
    SignalStack();
    ~SignalStack();
    SignalStack(const SignalStack &) = delete;
    SignalStack &operator=(const SignalStack &) = delete;

private:
    const std::unique_ptr<char[]> memory_;
};
// Gives the calling thread a signal stack until the thread ends.
void UseSignalStack();

} // namespace platform
