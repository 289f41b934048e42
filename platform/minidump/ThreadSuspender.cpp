#include "platform/minidump/ThreadSuspender.h"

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
std::atomic<int> requestedThread = 0;
std::atomic<const ucontext_t *> stoppedContext = nullptr;
std::atomic<bool> areSuspended = false;

void SleepBriefly() {
    constexpr timespec bit = {.tv_sec = 0, .tv_nsec = 100'000};
    nanosleep(&bit, nullptr);
}

void OnStopSignal(int, siginfo_t *, void *context) {
    int error = errno;
    int self = int(syscall(SYS_gettid));
    if (requestedThread.compare_exchange_strong(self, 0)) stoppedContext = static_cast<const ucontext_t *>(context);
    while (areSuspended) SleepBriefly();
    errno = error;
}

// For a thread that does not take the signal. If it is waiting, the system reports "call arguments... stack
// instruction".
Registers ReadThreadRegisters(int thread) {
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

ThreadSuspender::ThreadSuspender() {
    areSuspended = true;
    struct sigaction action = {};
    action.sa_sigaction = OnStopSignal;
    action.sa_flags = SA_SIGINFO | SA_RESTART;
    sigaction(kStopSignal, &action, nullptr);
}

// The signal handler stays installed, because a thread may still get its signal.
ThreadSuspender::~ThreadSuspender() { areSuspended = false; }

Registers ThreadSuspender::Suspend(int thread) {
    constexpr int timeout = 200; // times 0.1 ms
    stoppedContext = nullptr;
    requestedThread = thread;
    if (syscall(SYS_tgkill, getpid(), thread, kStopSignal) != 0) return {};
    for (int i = 0; i < timeout && !stoppedContext; ++i) SleepBriefly();
    if (requestedThread.exchange(0)) return ReadThreadRegisters(thread);
    while (!stoppedContext) SleepBriefly(); // the handler is about to set it
    return FromContext(*stoppedContext);
}

} // namespace platform::minidump
