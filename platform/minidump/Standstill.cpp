#include "platform/minidump/Standstill.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <fcntl.h>
#include <signal.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace platform::minidump {
namespace {

const int kStopSignal = SIGRTMAX - 3;
std::atomic<int> askedThread = 0;
std::atomic<const ucontext_t *> answer = nullptr;
std::atomic<bool> standStill = false;

void WaitABit() {
    constexpr timespec bit = {.tv_sec = 0, .tv_nsec = 100'000};
    nanosleep(&bit, nullptr);
}

void OnStopSignal(int, siginfo_t *, void *context) {
    int error = errno;
    int self = int(syscall(SYS_gettid));
    if (askedThread.compare_exchange_strong(self, 0)) answer = static_cast<const ucontext_t *>(context);
    while (standStill) WaitABit();
    errno = error;
}

// For a thread that does not take the signal. If it is waiting, the system reports "call arguments... stack
// instruction".
Registers AskSystem(int thread) {
    char path[64], text[512];
    std::snprintf(path, sizeof path, "/proc/self/task/%d/syscall", thread);
    int file = open(path, O_RDONLY | O_CLOEXEC);
    ssize_t size = read(file, text, sizeof text - 1);
    if (file >= 0) close(file);
    text[std::max<ssize_t>(size, 0)] = 0;
    Registers registers;
    if (char *last = std::strrchr(text, ' ')) {
        registers.instruction = std::strtoull(last + 1, nullptr, 16);
        *last = 0;
        if (char *stack = std::strrchr(text, ' ')) registers.stack = std::strtoull(stack + 1, nullptr, 16);
    }
    return registers;
}

} // namespace

Registers FromContext(const ucontext_t &context) {
    const greg_t *registers = context.uc_mcontext.gregs;
    return {&context, uint64_t(registers[REG_RSP]), uint64_t(registers[REG_RIP])};
}

Standstill::Standstill() {
    standStill = true;
    struct sigaction action = {};
    action.sa_sigaction = OnStopSignal;
    action.sa_flags = SA_SIGINFO | SA_RESTART;
    sigaction(kStopSignal, &action, nullptr);
}

// The signal handler stays installed, because a thread may still get its signal.
Standstill::~Standstill() { standStill = false; }

Registers Standstill::Stop(int thread) {
    constexpr int patience = 200; // times 0.1 ms
    answer = nullptr;
    askedThread = thread;
    if (syscall(SYS_tgkill, getpid(), thread, kStopSignal) != 0) return {};
    for (int i = 0; i < patience && !answer; ++i) WaitABit();
    if (askedThread.exchange(0)) return AskSystem(thread);
    while (!answer) WaitABit(); // the handler is about to set it
    return FromContext(*answer);
}

} // namespace platform::minidump
