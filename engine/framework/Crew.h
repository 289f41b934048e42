#pragma once

#include "engine/framework/WorkQueue.h"
#include "platform/Worker.h"

#include <functional>
#include <memory>
#include <vector>

namespace kivo::framework {

// Threads that help another one with work that it waits for, such as a frame's. In between they sleep.
class Crew {
public:
    using Piece = std::function<void(size_t index)>;

    explicit Crew(size_t helpers);

    // Does the pieces from 0 to below `count` side by side, in any order, and returns when all are done. The caller
    // takes its share, and waits for no helper that has not begun yet.
    void Do(size_t count, const Piece &piece);

private:
    struct Job;

    WorkQueue<std::shared_ptr<Job>> jobs_;
    std::vector<platform::Worker> helpers_;
};

} // namespace kivo::framework
