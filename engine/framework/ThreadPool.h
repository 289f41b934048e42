#pragma once

#include "engine/framework/WorkQueue.h"
#include "platform/Worker.h"

#include <functional>
#include <memory>
#include <vector>

namespace kivo::framework {

// Threads that help another thread with work for which it waits, for example in a frame. They sleep in between.
class ThreadPool {
public:
    using Piece = std::function<void(size_t index)>;

    explicit ThreadPool(size_t helpers);

    // Calls `piece` for all indices below `count`, in parallel and in any order. Returns when all are done. The calling
    // thread takes part, and does not wait for helpers that have not started yet.
    void ParallelFor(size_t count, const Piece &piece);

private:
    struct Job;

    WorkQueue<std::shared_ptr<Job>> jobs_;
    std::vector<platform::Worker> helpers_;
};

} // namespace kivo::framework
