/*
 * Checks that ParallelFor runs each index exactly once, finishes before it returns, and really
 * works in parallel.
 */
#include "engine/framework/ThreadPool.h"

#include <gtest/gtest.h>

#include <atomic>
#include <latch>

namespace kivo::framework {
namespace {

TEST(ThreadPool, RunsEachTaskOnceBeforeItReturns) {
    for (const size_t helpers : {0, 1, 3}) {
        ThreadPool pool(helpers);
        for (const size_t count : {0, 1, 2, 1000}) {
            std::vector<std::atomic<int>> done(count);
            pool.ParallelFor(count, [&](size_t index) { ++done[index]; });
            for (const auto &times : done) EXPECT_EQ(times, 1);
        }
    }
}

TEST(ThreadPool, RunsTasksInParallel) {
    // Each task waits for the other two, so this ends only if the caller works beside both
    // helpers.
    std::latch all(3);
    ThreadPool(2).ParallelFor(3, [&](size_t) { all.arrive_and_wait(); });
}

} // namespace
} // namespace kivo::framework
