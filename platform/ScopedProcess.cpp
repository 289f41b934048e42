#include "platform/ScopedProcess.h"

#include "platform/Spawn.h"

#include <cerrno>
#include <csignal>
#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

namespace platform {

ScopedProcess::ScopedProcess(const std::vector<std::string> &arguments, std::function<void(int)> onEnd) {
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0) {
        startError_ = errno;
        return;
    }
    pipe_ = ends[1];
    startError_ = detail::Spawn(arguments, {.input = ends[0]}, id_);
    close(ends[0]);
    if (startError_) return;
    isRunning_ = true;
    const auto watch = [this, onEnd = std::move(onEnd)](std::stop_token) {
        siginfo_t end{}; // the destructor reaps it, so that no other process gets its ID before
        TEMP_FAILURE_RETRY(waitid(P_PID, id_t(id_), &end, WEXITED | WNOWAIT));
        if (isRunning_.exchange(false)) onEnd(end.si_code == CLD_EXITED ? end.si_status : 128 + end.si_status);
    };
    if (watcher_.Start(watch)) return;
    startError_ = EAGAIN;
    isRunning_ = false;
    kill(id_, SIGKILL);
    waitpid(id_, nullptr, 0);
}

ScopedProcess::~ScopedProcess() {
    if (watcher_.IsStarted()) {
        if (isRunning_.exchange(false)) kill(id_, SIGKILL); // one that hangs must not hold this program up
        watcher_.Join();
        waitpid(id_, nullptr, WNOHANG);
    }
    if (pipe_ >= 0) close(pipe_);
}

} // namespace platform
