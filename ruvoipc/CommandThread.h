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

// A thread that runs commands in their order. It begins with the first, and sleeps while there is none. Any thread.
class CommandThread {
public:
    struct Options {
        std::function<void(RuvoCommand &)> run;
        size_t maxWaiting = SIZE_MAX; // beyond these, the oldest are dropped
        // Is called after each command, and at the time that it last answered.
        std::function<Time()> between = [] { return Time::max(); };
    };
    explicit CommandThread(Options options) : options_(std::move(options)) {}

    void Push(RuvoCommand command);
    // Takes no more commands, and drops those that are not done by the deadline. `abort` must then make the one that is
    // under way return.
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
