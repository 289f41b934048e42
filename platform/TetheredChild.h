#pragma once

#include "platform/Worker.h"

#include <atomic>
#include <string>
#include <vector>

namespace platform {

// A program that lives no longer than this object. Its standard input is a pipe into which nothing is written: the
// program is to end when that closes, which it also does when this process crashes.
class TetheredChild {
public:
    // The first argument is the program's path. `onEnd` gets the exit code, on another thread, when the program ends by
    // itself.
    TetheredChild(const std::vector<std::string> &arguments, std::function<void(int exitCode)> onEnd);
    ~TetheredChild();

    int GetStartError() const { return startError_; } // of the system; 0 when it has been started
    bool IsRunning() const { return isRunning_; }

private:
    int id_ = 0, pipe_ = -1, startError_ = 0;
    std::atomic<bool> isRunning_ = false;
    Worker watcher_;
};

} // namespace platform
