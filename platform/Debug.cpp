#include "platform/Debug.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <fcntl.h>
#include <signal.h>
#include <unistd.h>

namespace platform {

void DebugOutput(const char *text) { std::fputs(text, stderr); }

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
