#include "platform/Signals.h"

#include <memory>
#include <signal.h>

namespace platform {
namespace {

// A read behind the end of a mapped file that has shrunk raises SIGBUS: an access violation like any other.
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
}

class SignalStack {
public:
    SignalStack() {
        stack_t stack = {.ss_sp = memory_.get(), .ss_flags = 0, .ss_size = kSize};
        sigaltstack(&stack, nullptr);
    }
    ~SignalStack() {
        stack_t none = {.ss_sp = nullptr, .ss_flags = SS_DISABLE, .ss_size = 0};
        sigaltstack(&none, nullptr);
    }

private:
    static constexpr size_t kSize = 256 * 1024; // a crash report formats log lines and writes files
    std::unique_ptr<char[]> memory_{new char[kSize]};
};

} // namespace

void CatchCrashSignal(CrashSignal signal, CrashHandler handler) {
    for (SignalSlot &slot : slots) {
        if (slot.kind != signal || slot.handler) continue;
        slot.handler = handler;
        struct sigaction action = {};
        action.sa_sigaction = OnSignal;
        // The reset lets the failing instruction, run again after the handler, end the process.
        action.sa_flags = SA_SIGINFO | SA_ONSTACK | int(SA_RESETHAND);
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

void UseSignalStack() { thread_local SignalStack stack; }

} // namespace platform
