#include "platform/TetheredChild.h"

#include <cerrno>
#include <csignal>
#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

namespace platform {

// 0, or the system's error.
static int SpawnReading(int input, std::vector<std::string> arguments, pid_t &child) {
    std::vector<char *> pointers;
    for (std::string &argument : arguments) pointers.push_back(argument.data());
    pointers.push_back(nullptr);
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_adddup2(&files, input, STDIN_FILENO);
    posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);
    const int error = posix_spawn(&child, pointers.front(), &files, nullptr, pointers.data(), environ);
    posix_spawn_file_actions_destroy(&files);
    return error;
}

TetheredChild::TetheredChild(const std::vector<std::string> &arguments, std::function<void(int)> onEnd) {
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0) {
        startError_ = errno;
        return;
    }
    pipe_ = ends[1];
    startError_ = SpawnReading(ends[0], arguments, id_);
    close(ends[0]);
    if (startError_) return;
    isRunning_ = true;
    watcher_ = std::thread([this, onEnd = std::move(onEnd)] {
        siginfo_t end{}; // it keeps its id, for nobody else to get, until the destructor
        TEMP_FAILURE_RETRY(waitid(P_PID, id_t(id_), &end, WEXITED | WNOWAIT));
        if (isRunning_.exchange(false)) onEnd(end.si_code == CLD_EXITED ? end.si_status : 128 + end.si_status);
    });
}

TetheredChild::~TetheredChild() {
    if (watcher_.joinable()) {
        if (isRunning_.exchange(false)) kill(id_, SIGKILL); // one that hangs must not hold this program up
        watcher_.join();
        waitpid(id_, nullptr, WNOHANG);
    }
    if (pipe_ >= 0) close(pipe_);
}

} // namespace platform
