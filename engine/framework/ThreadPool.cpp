#include "engine/framework/ThreadPool.h"

#include "engine/framework/Event.h"

#include <algorithm>
#include <atomic>

namespace kivo::framework {

// A helper that starts too late finds no pieces left, and does not call `piece`.
struct ThreadPool::Job {
    void Work() {
        for (size_t index; (index = next++) < count;) {
            piece(index);
            if (--left == 0) done.Set();
        }
    }

    const Piece &piece;
    const size_t count;
    std::atomic<size_t> next = 0, left = count;
    sys::Event done;
};

ThreadPool::ThreadPool(size_t helpers) : helpers_(helpers) {
    for (platform::Worker &helper : helpers_)
        helper.Start([this](std::stop_token stop) {
            while (const auto job = jobs_.Take(stop)) (*job)->Work();
        });
}

void ThreadPool::ParallelFor(size_t count, const Piece &piece) {
    if (count == 0) return;
    const auto job = std::make_shared<Job>(piece, count);
    for (size_t wanted = std::min(helpers_.size(), count - 1); wanted > 0; --wanted) jobs_.Push(job);
    job->Work();
    job->done.Wait();
}

} // namespace kivo::framework
