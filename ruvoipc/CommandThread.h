#pragma once

#include "platform/Worker.h"
#include "ruvoipc/xmlrpc/XmlRpcValue.h"

#include <chrono>
#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>

namespace kivo::ruvoipc {

using XmlRpc::XmlRpcValue;
using Time = std::chrono::steady_clock::time_point;

struct RuvoCommand {
    int code;
    XmlRpcValue arguments;
};

// A thread that runs commands in order. It starts with the first command, and sleeps while there are none. Thread-safe.
class CommandThread {
public:
    struct Options {
        std::function<void(RuvoCommand &)> run;
        size_t maxWaiting = SIZE_MAX; // if more commands are waiting, the oldest are dropped
        // Called after each command. Returns the time when it must be called again if there is no command before that.
        std::function<Time()> between = [] { return Time::max(); };
    };
    explicit CommandThread(Options options) : options_(std::move(options)) {}

    void Push(RuvoCommand command);
    // Stops accepting commands, and waits until `deadline` for the others. Commands that have not started by then are
    // dropped. `abort` must make the current command return.
    void End(Time deadline, const std::function<void()> &abort);

private:
    void Run();

    const Options options_;
    std::mutex mutex_;
    std::condition_variable changed_;
    std::deque<RuvoCommand> commands_;
    bool isEnding_ = false, isRunning_ = false;
    platform::Worker thread_;
};

} // namespace kivo::ruvoipc
