#pragma once

#include "platform/Worker.h"

#include <atomic>
#include <string>
#include <vector>

namespace platform {

// A child program that runs no longer than this object exists. Its standard input is a pipe that stays empty. The
// program should exit when the pipe is closed, which also happens if this process crashes.
class ScopedProcess {
public:
    // The first argument is the program's path. If the program ends by itself, `onEnd` is called with the exit code on
    // another thread.
    ScopedProcess(const std::vector<std::string> &arguments, std::function<void(int exitCode)> onEnd);
    ~ScopedProcess();

    int GetStartError() const { return startError_; } // of the system; 0 when it has been started
    bool IsRunning() const { return isRunning_; }

private:
    int id_ = 0, pipe_ = -1, startError_ = 0;
    std::atomic<bool> isRunning_ = false;
    Worker watcher_;
};

} // namespace platform
