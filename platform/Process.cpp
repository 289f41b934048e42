#include "platform/Process.h"

#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <functional>
#include <spawn.h>
#include <sys/file.h>
#include <sys/mman.h>
#include <unistd.h>

namespace platform {

bool StartProgram(const std::vector<std::string> &arguments) {
    std::vector<char *> pointers;
    for (const std::string &argument : arguments) pointers.push_back(const_cast<char *>(argument.c_str()));
    pointers.push_back(nullptr);
    pid_t child = 0;
    return !arguments.empty() &&
           posix_spawnp(&child, pointers.front(), nullptr, nullptr, pointers.data(), environ) == 0;
}

// The lock on the file is the claim; the file itself stays.
bool ClaimName(const std::string &name) {
    char path[64];
    std::snprintf(path, sizeof path, "/kivo.%u.%016zx.lock", geteuid(), std::hash<std::string>()(name));
    const int descriptor = shm_open(path, O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (descriptor < 0 || flock(descriptor, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK) return true;
    close(descriptor);
    return false;
}

int ParentProcess() { return getppid(); }

} // namespace platform
