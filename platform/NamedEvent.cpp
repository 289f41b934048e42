#include "platform/NamedEvent.h"

#include <cstdio>
#include <fcntl.h>
#include <poll.h>
#include <sys/stat.h>
#include <unistd.h>

// The event is a named pipe in the folder of the shared blocks. It is set while the pipe contains bytes.

namespace platform {
namespace {

struct PipePath {
    explicit PipePath(const SystemName &name) {
        std::snprintf(text, sizeof text, "%s%s", SystemName::kFolder, name.CStr());
    }
    char text[300];
};

} // namespace

NamedEvent::~NamedEvent() {
    if (pipe_ >= 0) close(pipe_);
    if (isOwner_) unlink(PipePath(name_).text);
}

bool NamedEvent::Create(std::string_view name) {
    name_ = SystemName(name);
    PipePath path(name_);
    unlink(path.text);
    isOwner_ = mkfifo(path.text, 0600) == 0;
    return isOwner_ && Open(name);
}

bool NamedEvent::Open(std::string_view name) {
    name_ = SystemName(name);
    pipe_ = open(PipePath(name_).text, O_RDWR | O_NONBLOCK | O_CLOEXEC | O_NOFOLLOW);
    struct stat status = {};
    return pipe_ >= 0 && fstat(pipe_, &status) == 0 && S_ISFIFO(status.st_mode) && status.st_uid == geteuid();
}

void NamedEvent::Set() {
    char mark = 1;
    [[maybe_unused]] ssize_t count = write(pipe_, &mark, 1); // a full pipe is set already
}

bool NamedEvent::Wait(int milliseconds) {
    pollfd wanted = {.fd = pipe_, .events = POLLIN, .revents = 0};
    char marks[512]; // setting it several times counts once
    return poll(&wanted, 1, milliseconds) > 0 && read(pipe_, marks, sizeof marks) > 0;
}

} // namespace platform
