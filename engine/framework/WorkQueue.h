#pragma once

#include <condition_variable>
#include <deque>
#include <iterator>
#include <mutex>
#include <optional>
#include <stop_token>
#include <utility>
#include <vector>

namespace kivo::framework {

// A queue of work for another thread. Thread-safe.
template <class Work>
class WorkQueue {
public:
    void Push(Work work) {
        std::lock_guard lock(mutex_);
        waiting_.push_back(std::move(work));
        added_.notify_one();
    }
    // Waits for work, and takes the oldest. Returns nothing if a stop is requested. The remaining work stays in the
    // queue.
    std::optional<Work> Take(std::stop_token stop) {
        std::unique_lock lock(mutex_);
        if (!Await(lock, stop)) return std::nullopt;
        std::optional<Work> work(std::move(waiting_.front()));
        waiting_.pop_front();
        return work;
    }
    std::optional<Work> TakeNewest(std::stop_token stop) {
        std::unique_lock lock(mutex_);
        if (!Await(lock, stop)) return std::nullopt;
        std::optional<Work> work(std::move(waiting_.back()));
        waiting_.pop_back();
        return work;
    }
    // This function and the next one do not wait. They are cheap if the queue is empty.
    std::optional<Work> TryTake() {
        std::lock_guard lock(mutex_);
        if (waiting_.empty()) return std::nullopt;
        std::optional<Work> work(std::move(waiting_.front()));
        waiting_.pop_front();
        return work;
    }
    std::vector<Work> TakeAll() {
        std::lock_guard lock(mutex_);
        std::vector<Work> all(std::make_move_iterator(waiting_.begin()), std::make_move_iterator(waiting_.end()));
        waiting_.clear();
        return all;
    }

private:
    bool Await(std::unique_lock<std::mutex> &lock, const std::stop_token &stop) {
        added_.wait(lock, stop, [this] { return !waiting_.empty(); });
        return !stop.stop_requested();
    }

    std::mutex mutex_;
    std::condition_variable_any added_;
    std::deque<Work> waiting_;
};

} // namespace kivo::framework
