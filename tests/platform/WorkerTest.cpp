#include "platform/Worker.h"

#include <gtest/gtest.h>

#include <condition_variable>
#include <future>
#include <mutex>

namespace platform {
namespace {

// What waits for ever, but for a stop.
void Sleep(std::stop_token stop) {
    std::mutex mutex;
    std::unique_lock lock(mutex);
    std::condition_variable_any().wait(lock, stop, [] { return false; });
}

TEST(Worker, IsStoppedAndWaitedForByItsEndAndByItsSuccessor) {
    std::atomic<int> endedCount = 0;
    const auto work = [&](std::stop_token stop) {
        Sleep(stop);
        ++endedCount;
    };
    {
        Worker worker(work);
        worker = Worker(work);
        EXPECT_EQ(endedCount, 1);
        Worker heir(std::move(worker));
        EXPECT_TRUE(heir.IsStarted() && !worker.IsStarted() && !worker.Join());
        heir.RequestStop();
        EXPECT_TRUE(heir.Join() && !heir.IsStarted());
        EXPECT_EQ(endedCount, 2);
        EXPECT_TRUE(heir.Start(work));
    }
    EXPECT_EQ(endedCount, 3);
}

TEST(Worker, MayEndOnItsOwnThread) {
    auto worker = std::make_unique<Worker>();
    std::promise<void> isStarted;
    std::promise<bool> isToldToStop;
    worker->Start([&](std::stop_token stop) {
        isStarted.get_future().wait();
        worker.reset();
        isToldToStop.set_value(stop.stop_requested());
    });
    isStarted.set_value();
    EXPECT_TRUE(isToldToStop.get_future().get());
}

} // namespace
} // namespace platform
