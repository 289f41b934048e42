#include "platform/Descriptor.h"

#include <algorithm>
#include <fcntl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {

int OpenDescriptor(const std::string &path) { return open(path.c_str(), O_RDONLY | O_CLOEXEC); }

int64_t ReadDescriptor(int descriptor, void *buffer, size_t size) { return read(descriptor, buffer, size); }

int64_t SeekDescriptor(int descriptor, int64_t offset, int origin) { return lseek(descriptor, offset, origin); }

int64_t GetDescriptorSize(int descriptor) {
    struct stat status;
    return fstat(descriptor, &status) == 0 ? status.st_size : -1;
}

bool CloseDescriptor(int descriptor) { return close(descriptor) == 0; }

void SetCloseOnExec(int descriptor) { fcntl(descriptor, F_SETFD, FD_CLOEXEC); }

// open() returns the lowest free descriptor.
void FillStandardDescriptors() {
    int descriptor;
    do descriptor = open("/dev/null", O_RDWR);
    while (descriptor >= 0 && descriptor <= STDERR_FILENO);
    close(descriptor);
}

// A process may raise its soft limit up to the hard limit.
void RaiseDescriptorLimit() {
    constexpr rlim_t many = 65536, enoughForACrash = 32;
    rlimit limit;
    if (getrlimit(RLIMIT_NOFILE, &limit) != 0 || limit.rlim_max < 2 * enoughForACrash) return;
    limit.rlim_cur = std::min(std::max(limit.rlim_cur, many), limit.rlim_max - enoughForACrash);
    setrlimit(RLIMIT_NOFILE, &limit);
}

void UseReservedDescriptors() {
    rlimit limit;
    if (getrlimit(RLIMIT_NOFILE, &limit) != 0) return;
    limit.rlim_cur = limit.rlim_max;
    setrlimit(RLIMIT_NOFILE, &limit);
}

} // namespace platform
