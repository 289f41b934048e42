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
uintptr_t GetExceptionAddress(const ExceptionPointers &pointers); // of the instruction
bool IsStackOverflow(const ExceptionPointers &pointers);

// Copies them to where a word of 32 bits can tell their address. Null when there is no room.
const ExceptionPointers *CopyToLowMemory(const ExceptionPointers &pointers);

// For a failure that the system knows nothing of: calls `use` with pointers that describe the caller as if it had been
// aborted. They are good for the time of the call.
void DescribeCaller(void (*use)(const ExceptionPointers &pointers, void *context), void *context);

// Runs on the failing thread. `reason` is the system's sub-code (FPE_INTDIV and its like).
using CrashHandler = void (*)(CrashSignal signal, int reason, const ExceptionPointers &pointers);

// The handler is called once for each thread that fails; when it returns, the system ends the process.
void CatchCrashSignal(CrashSignal signal, CrashHandler handler);
// Puts back what handled the signal before it was caught.
void ReleaseCrashSignal(CrashSignal signal);

// A stack for the signal handlers of the thread that makes it, and ends it.
class SignalStack {
public:
    SignalStack();
    ~SignalStack();
    SignalStack(const SignalStack &) = delete;
    SignalStack &operator=(const SignalStack &) = delete;

private:
    const std::unique_ptr<char[]> memory_;
};
// Gives the calling thread such a stack until it ends.
void UseSignalStack();

} // namespace platform
