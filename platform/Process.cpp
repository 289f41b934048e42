#include "platform/Process.h"

#include "platform/NamedEvent.h"
#include "platform/Spawn.h"
#include "platform/WindowTable.h"
#include "platform/Worker.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <fcntl.h>
#include <fstream>
#include <stdio_ext.h>
#include <sys/prctl.h>
#include <sys/stat.h>
#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>

extern "C" FILE *_IO_list_all; // list of all open files

namespace platform {

namespace {

std::string ReadToEnd(int descriptor, size_t limit) {
    std::string kept;
    for (char block[4096];;) {
        const ssize_t count = read(descriptor, block, sizeof block);
        if (count > 0)
            kept.append(block, std::min(size_t(count), limit - kept.size()));
        else if (count == 0 || errno != EINTR)
            return kept;
    }
}

using SignalHandler = void (*)(int);
SignalHandler s_onTerminate, s_onInterrupt; // SDL's handlers

// Signals within this time count as one: the terminal signals this process, and its parent may pass the same signal on.
using Clock = std::chrono::steady_clock;
constexpr Clock::duration kSignalInterval = std::chrono::seconds(1);
enum class Termination { NotRequested, Requested, Interrupted };
std::atomic<Termination> s_termination = Termination::NotRequested;
std::atomic<Clock::time_point> s_lastSignal;
std::atomic<void (*)()> s_interrupt;

void CountTerminationSignal() {
    const Clock::time_point now = Clock::now();
    if (s_termination != Termination::NotRequested && now - s_lastSignal.load() < kSignalInterval) return;
    s_lastSignal = now;
    if (s_termination == Termination::Interrupted) EndProcess(0);
    if (s_termination == Termination::NotRequested) {
        s_termination = Termination::Requested;
    } else if (const auto interrupt = s_interrupt.load()) {
        s_termination = Termination::Interrupted;
        interrupt();
    }
}

void OnTerminationSignal(int number) {
    CountTerminationSignal();
    detail::CloseMessageBoxes();
    if (number == SIGINT)
        s_onInterrupt(SIGINT);
    else
        s_onTerminate(SIGTERM);               // the only other signal that SDL treats as a request to end
    std::signal(number, OnTerminationSignal); // SDL's handler has installed itself again
}

} // namespace

ProgramResult RunProgram(const std::vector<std::string> &arguments, size_t outputLimit, std::stop_token stop) {
    int ends[2], child = 0;
    if (pipe2(ends, O_CLOEXEC) != 0) return {.startError = errno};
    const int nothing = open("/dev/null", O_RDONLY | O_CLOEXEC);
    ProgramResult result{
        .startError = detail::Spawn(arguments, {.input = nothing, .output = ends[1], .leadsGroup = true}, child)};
    close(nothing);
    close(ends[1]);
    if (!result.startError) {
        // The child is reaped after this block, so that no other process gets its ID while a stop request may use it.
        const std::stop_callback onStop(stop, [child] { kill(-child, SIGKILL); });
        result.output = ReadToEnd(ends[0], outputLimit);
        siginfo_t end{};
        while (!result.waitError && waitid(P_PID, id_t(child), &end, WEXITED | WNOWAIT) != 0)
            if (errno != EINTR) result.waitError = errno;
        result.exitCode = end.si_code == CLD_EXITED ? end.si_status : 128 + end.si_status;
    }
    close(ends[0]);
    if (!result.startError) waitpid(child, nullptr, WNOHANG);
    return result;
}

Child StartChild(const std::vector<std::string> &arguments, const std::string &folder) {
    Child child;
    child.error = detail::Spawn(arguments, {.folder = folder}, child.id);
    if (child.error) return {.error = child.error};
    StartDetached([id = child.id] { TEMP_FAILURE_RETRY(waitpid(id, nullptr, 0)); });
    return child;
}

bool IsProcessAlive(int id) {
    std::string status; // "12 (name) S ..."
    std::getline(std::ifstream("/proc/" + std::to_string(id) + "/stat"), status, '\0');
    const size_t name = status.rfind(") ");
    return name != status.npos && status[name + 2] != 'Z' && status[name + 2] != 'X';
}

HelperResult RunHelper(const char *const arguments[], NamedEvent &event) {
    // Allow children to read this process's memory, even if the system allows that only to ancestors.
    prctl(PR_SET_PTRACER, getpid());
    int child = 0;
    if (const int error = detail::Spawn(arguments, {.isInCrash = true}, child)) return {.startError = error};
    constexpr int pollMs = 50;
    while (!event.Wait(pollMs)) {
        if (waitpid(child, nullptr, WNOHANG) != 0) return {.isDone = event.Wait(0)};
    }
    return {.isDone = true};
}

void EndProcess(int exitCode) { _exit(exitCode); }

void ExitOnTerminationSignal() {
    for (int number : {SIGTERM, SIGINT, SIGHUP})
        if (std::signal(number, [](int) { EndProcess(0); }) == SIG_IGN) std::signal(number, SIG_IGN);
}

void detail::InstallTerminationHandlers() {
    for (const auto &[number, known] : {std::pair(SIGTERM, &s_onTerminate), {SIGINT, &s_onInterrupt}}) {
        const SignalHandler before = std::signal(number, OnTerminationSignal);
        if (before == SIG_DFL || before == SIG_IGN)
            std::signal(number, before); // as the parent process wants it
        else if (before != OnTerminationSignal)
            *known = before;
    }
    // The terminal that started the program was closed. SDL does not handle that. If the program was started with
    // nohup, keep ignoring it.
    if (s_onTerminate && std::signal(SIGHUP, OnTerminationSignal) == SIG_IGN) std::signal(SIGHUP, SIG_IGN);
}

void detail::AcknowledgeTermination() {
    Termination expected = Termination::Interrupted;
    s_termination.compare_exchange_strong(expected, Termination::Requested);
}

void SetInterruptHandler(void (*interrupt)()) { s_interrupt = interrupt; }
bool IsTerminationRequested() { return s_termination != Termination::NotRequested; }
bool IsInterruptRequested() { return s_termination == Termination::Interrupted; }

void EndProcessAfter(unsigned seconds) {
    signal(SIGALRM, SIG_DFL);
    alarm(seconds);
}

void InstallForkHandlers(const ForkHandlers &handlers) {
    pthread_atfork(handlers.before, handlers.after, handlers.inChild);
}

int CurrentProcessId() { return getpid(); }
int ParentProcessId() { return getppid(); }

bool CanStart(const std::string &program, const std::string &folder) {
    return access(program.c_str(), X_OK) == 0 && access(folder.c_str(), X_OK) == 0;
}

void DisablePipeLocking() {
    for (FILE *file = _IO_list_all; file; file = file->_chain) {
        struct stat status;
        const bool isOnDisk = fstat(fileno(file), &status) == 0 && S_ISREG(status.st_mode);
        if (!isOnDisk) __fsetlocking(file, FSETLOCKING_BYCALLER);
    }
}

int ExecProgram(const std::vector<std::string> &arguments, const std::string &folder) {
    if (chdir(folder.c_str()) != 0) return errno;
    std::vector<char *> pointers;
    for (const std::string &argument : arguments) pointers.push_back(const_cast<char *>(argument.c_str()));
    pointers.push_back(nullptr);
    std::fflush(nullptr);
    const itimerval stopped{}; // a script's alarm would end the new program, which does not expect it
    for (const auto timer : {ITIMER_REAL, ITIMER_VIRTUAL, ITIMER_PROF}) setitimer(timer, &stopped, nullptr);
    close_range(STDERR_FILENO + 1, ~0u, CLOSE_RANGE_CLOEXEC); // libraries leave some descriptors inheritable
    execv(pointers[0], pointers.data());
    return errno;
}

} // namespace platform
