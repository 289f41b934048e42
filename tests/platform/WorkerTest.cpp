#include "platform/Worker.h"

#include <gtest/gtest.h>

#include <future>

namespace platform {
namespace {

using namespace std::chrono_literals;

TEST(Worker, WaitsForItsThreadWhenDestroyedOrReplaced) {
    std::atomic<int> endedCount = 0;
    const auto work = [&](std::stop_token stop) { endedCount += !SleepFor(1h, stop); };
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

TEST(Worker, SleepEndsEarlyWhenStopped) {
    std::stop_source stop;
    EXPECT_TRUE(SleepFor(1ms, stop.get_token()));
    stop.request_stop();
    EXPECT_FALSE(SleepFor(1h, stop.get_token()));
}

TEST(Worker, MayBeDestroyedOnItsOwnThread) {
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
