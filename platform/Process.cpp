#include "platform/Process.h"

#include "platform/NamedEvent.h"

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstdio>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <functional>
#include <pthread.h>
#include <signal.h>
#include <spawn.h>
#include <sys/file.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace platform {

namespace {

std::vector<char *> PointersTo(const std::vector<std::string> &arguments) {
    std::vector<char *> pointers;
    for (const std::string &argument : arguments) pointers.push_back(const_cast<char *>(argument.c_str()));
    pointers.push_back(nullptr);
    return pointers;
}

// As the leader of a group of its own. 0, or the system's error.
int SpawnInto(int output, const std::vector<std::string> &arguments, pid_t &child) {
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_adddup2(&files, output, STDOUT_FILENO);
    posix_spawn_file_actions_adddup2(&files, output, STDERR_FILENO);
    posix_spawn_file_actions_addopen(&files, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETPGROUP);
    const int error =
        posix_spawn(&child, arguments[0].c_str(), &files, &attributes, PointersTo(arguments).data(), environ);
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&files);
    return error;
}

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

} // namespace

ProgramResult RunProgram(const std::vector<std::string> &arguments, size_t outputLimit, std::stop_token stop) {
    int ends[2];
    if (arguments.empty()) return {.startError = ENOENT};
    if (pipe2(ends, O_CLOEXEC) != 0) return {.startError = errno};
    pid_t child = 0;
    ProgramResult result{.startError = SpawnInto(ends[1], arguments, child)};
    close(ends[1]);
    if (!result.startError) {
        // The child keeps its id, for nobody else to get, for as long as a stop request may use it.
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

bool StartProgram(const std::vector<std::string> &arguments) {
    const std::vector<char *> pointers = PointersTo(arguments);
    pid_t child = 0;
    return !arguments.empty() &&
           posix_spawnp(&child, pointers.front(), nullptr, nullptr, pointers.data(), environ) == 0;
}

Child StartChild(const std::vector<std::string> &arguments, const std::string &folder) {
    std::error_code ignored; // the program is named from here, not from its working folder
    const std::string program = arguments.empty() ? "" : std::filesystem::absolute(arguments.front(), ignored);
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_addclosefrom_np(&actions, STDERR_FILENO + 1);
    if (!folder.empty()) posix_spawn_file_actions_addchdir_np(&actions, folder.c_str());
    pid_t child = 0;
    const int error = posix_spawn(&child, program.c_str(), &actions, nullptr, PointersTo(arguments).data(), environ);
    posix_spawn_file_actions_destroy(&actions);
    if (error) return {.error = error};
    std::thread([child] { TEMP_FAILURE_RETRY(waitpid(child, nullptr, 0)); }).detach();
    return {.id = child};
}

bool IsProcessAlive(int id) {
    std::string status; // "12 (name) S ..."
    std::getline(std::ifstream("/proc/" + std::to_string(id) + "/stat"), status, '\0');
    const size_t name = status.rfind(") ");
    return name != status.npos && status[name + 2] != 'Z' && status[name + 2] != 'X';
}

HelperResult RunHelper(const char *const arguments[], NamedEvent &event) {
    // Children may read this process from now on, where the system allows that to nobody but ancestors.
    prctl(PR_SET_PTRACER, getpid());
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    sigset_t none; // a signal handler runs with its signal blocked
    sigemptyset(&none);
    posix_spawnattr_setsigmask(&attributes, &none);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGMASK);
    pid_t child = 0;
    int error = posix_spawn(&child, arguments[0], nullptr, &attributes, const_cast<char *const *>(arguments), environ);
    if (error) return {.startError = error};
    constexpr int pollMs = 50;
    while (!event.Wait(pollMs)) {
        if (waitpid(child, nullptr, WNOHANG) != 0) return {.isDone = event.Wait(0)};
    }
    return {.isDone = true};
}

void EndProcess(int exitCode) { _exit(exitCode); }

void EndProcessWhenTold() {
    for (int number : {SIGTERM, SIGINT}) std::signal(number, [](int) { EndProcess(0); });
    // SDL shows its boxes from a forked copy of the process.
    pthread_atfork(nullptr, nullptr, [] { prctl(PR_SET_PDEATHSIG, SIGTERM); });
}

void EndProcessAfter(unsigned seconds) {
    signal(SIGALRM, SIG_DFL);
    alarm(seconds);
}

// The lock on the file is the claim; an orderly end takes the file away, too. A lock on a file that its last holder has
// just taken away is none: the next try makes a new one.
bool ClaimName(const std::string &name) {
    static struct Claims {
        ~Claims() {
            for (const std::string &path : paths) shm_unlink(path.c_str());
        }
        std::vector<std::string> paths;
    } claims;
    char path[64];
    std::snprintf(path, sizeof path, "/kivo.%u.%016zx.lock", geteuid(), std::hash<std::string>()(name));
    for (;;) {
        const int descriptor = shm_open(path, O_RDWR | O_CREAT | O_CLOEXEC, 0600);
        if (descriptor < 0) return true; // better twice than never
        struct stat status = {};
        const bool isLocked = flock(descriptor, LOCK_EX | LOCK_NB) == 0;
        if (isLocked && fstat(descriptor, &status) == 0 && status.st_nlink > 0) {
            claims.paths.push_back(path); // the descriptor stays open until the end
            return true;
        }
        close(descriptor);
        if (!isLocked) return false;
    }
}

int OwnProcess() { return getpid(); }
int ParentProcess() { return getppid(); }

} // namespace platform
