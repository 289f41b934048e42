#include "platform/Debug.h"

#include <algorithm>
#include <cstring>
#include <fcntl.h>
#include <limits.h>
#include <poll.h>
#include <signal.h>
#include <unistd.h>

namespace platform {

void DebugOutput(std::string_view text) {
    pollfd out{.fd = STDERR_FILENO, .events = POLLOUT};
    while (!text.empty() && poll(&out, 1, 0) > 0 && out.revents == POLLOUT) {
        const ssize_t size = write(out.fd, text.data(), std::min<size_t>(text.size(), PIPE_BUF));
        if (size <= 0) return;
        text.remove_prefix(size_t(size));
    }
}

bool IsDebuggerAttached() {
    char status[4096];
    int file = open("/proc/self/status", O_RDONLY | O_CLOEXEC);
    ssize_t size = read(file, status, sizeof status - 1);
    if (file >= 0) close(file);
    status[std::max<ssize_t>(size, 0)] = 0;
    constexpr char key[] = "TracerPid:\t";
    const char *tracer = std::strstr(status, key);
    return tracer && tracer[sizeof key - 1] != '0';
}

void Break() { raise(SIGTRAP); }

} // namespace platform
