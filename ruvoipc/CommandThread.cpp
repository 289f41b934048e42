#include "ruvoipc/CommandThread.h"

#include <utility>

namespace kivo::ruvoipc {

void CommandThread::Push(RuvoCommand command) {
    std::lock_guard lock(mutex_);
    if (isEnding_) return;
    commands_.push_back(std::move(command));
    if (commands_.size() > options_.maxWaiting) commands_.pop_front();
    if (!std::exchange(isRunning_, true)) thread_ = platform::Worker([this](std::stop_token) { Run(); });
    changed_.notify_all();
}

void CommandThread::End(Time deadline, const std::function<void()> &abort) {
    {
        std::unique_lock lock(mutex_);
        isEnding_ = true;
        changed_.notify_all();
        changed_.wait_until(lock, deadline, [&] { return !isRunning_; });
        commands_.clear();
    }
    abort();
    thread_.Join();
}

void CommandThread::Run() {
    for (Time next = Time::max();; next = options_.between()) {
        std::unique_lock lock(mutex_);
        if (!changed_.wait_until(lock, next, [&] { return isEnding_ || !commands_.empty(); })) continue;
        if (commands_.empty()) {
            isRunning_ = false;
            return changed_.notify_all();
        }
        RuvoCommand command = std::move(commands_.front());
        commands_.pop_front();
        lock.unlock();
        options_.run(command);
    }
}

} // namespace kivo::ruvoipc
