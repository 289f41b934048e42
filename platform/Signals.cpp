#include "platform/Signals.h"

#include <memory>
#include <new>
#include <signal.h>
#include <sys/mman.h>
#include <ucontext.h>

namespace platform {
namespace {

// SIGBUS, which is raised by reading a mapped file beyond its new end after it was truncated, also counts as a
// SegmentFault.
struct SignalSlot {
    CrashSignal kind;
    int number;
    CrashHandler handler = nullptr;
    struct sigaction before = {};
};
SignalSlot slots[] = {{CrashSignal::Abort, SIGABRT},
                      {CrashSignal::FloatingPoint, SIGFPE},
                      {CrashSignal::IllegalInstruction, SIGILL},
                      {CrashSignal::SegmentFault, SIGSEGV},
                      {CrashSignal::SegmentFault, SIGBUS}};

void OnSignal(int number, siginfo_t *info, void *context) {
    for (const SignalSlot &slot : slots) {
        if (slot.number == number && slot.handler) slot.handler(slot.kind, info->si_code, {info, context});
    }
    // With the default action, the failing instruction runs again and ends the process. Do not restore it earlier:
    // another thread that fails while the handler is running would end the process before the handler has finished.
    signal(number, SIG_DFL);
    // If a program has sent the signal, there is no failing instruction, so raise the signal again.
    if (info->si_code <= 0) raise(number);
}

} // namespace

void CatchCrashSignal(CrashSignal signal, CrashHandler handler) {
    for (SignalSlot &slot : slots) {
        if (slot.kind != signal || slot.handler) continue;
        slot.handler = handler;
        struct sigaction action = {};
        action.sa_sigaction = OnSignal;
        action.sa_flags = SA_SIGINFO;
        // Switch to the signal stack only if the thread's own stack may have overflowed, because a dump of the thread
        // that runs the handler shows only one stack.
        if (signal == CrashSignal::SegmentFault) action.sa_flags |= SA_ONSTACK;
        sigaction(slot.number, &action, &slot.before);
    }
}

void ReleaseCrashSignal(CrashSignal signal) {
    for (SignalSlot &slot : slots) {
        if (slot.kind != signal || !slot.handler) continue;
        sigaction(slot.number, &slot.before, nullptr);
        slot.handler = nullptr;
    }
}

int GetExceptionCode(const ExceptionPointers &pointers) {
    return static_cast<const siginfo_t *>(pointers.record)->si_signo;
}

uintptr_t GetExceptionAddress(const ExceptionPointers &pointers) {
    return uintptr_t(static_cast<const ucontext_t *>(pointers.context)->uc_mcontext.gregs[REG_RIP]);
}

// An access this close to the stack pointer fails only after an overflow. Otherwise, there is the stack itself.
bool IsStackOverflow(const ExceptionPointers &pointers) {
    constexpr uintptr_t largestFrame = 65536;
    auto info = static_cast<const siginfo_t *>(pointers.record);
    auto stack = uintptr_t(static_cast<const ucontext_t *>(pointers.context)->uc_mcontext.gregs[REG_RSP]);
    auto address = uintptr_t(info->si_addr);
    return info->si_signo == SIGSEGV && info->si_code > 0 && address + largestFrame > stack &&
           address < stack + largestFrame;
}

const ExceptionPointers *CopyToLowMemory(const ExceptionPointers &pointers) {
    void *room = mmap(nullptr, sizeof pointers, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_32BIT, -1, 0);
    return room == MAP_FAILED ? nullptr : new (room) ExceptionPointers(pointers);
}

void DescribeCaller(void (*use)(const ExceptionPointers &, void *), void *context) {
    siginfo_t record = {};
    record.si_signo = SIGABRT;
    ucontext_t state;
    getcontext(&state);
    use({&record, &state}, context);
}

static constexpr size_t kSignalStackSize = 256 * 1024; // a crash report formats log lines and writes files

SignalStack::SignalStack() : memory_(new char[kSignalStackSize]) {
    stack_t stack = {.ss_sp = memory_.get(), .ss_flags = 0, .ss_size = kSignalStackSize};
    sigaltstack(&stack, nullptr);
}

SignalStack::~SignalStack() {
    stack_t none = {.ss_sp = nullptr, .ss_flags = SS_DISABLE, .ss_size = 0};
    sigaltstack(&none, nullptr);
}

void UseSignalStack() { thread_local SignalStack stack; }

} // namespace platform
