#include "engine/pyclient/DeadLoopWatchdog.h"
#include "tests/support/Eventually.h"

#include <gtest/gtest.h>

#include <thread>

namespace kivo::pyclient {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

TEST(DeadLoopWatchdogTest, ReportsAHangingCallOnce) {
    std::atomic<int> reports = 0;
    DeadLoopWatchdog watchdog;
    watchdog.Start(100ms, [&] { ++reports; });
    const auto begin = Clock::now();
    watchdog.BeginCall();
    EXPECT_TRUE(tests::Eventually([&] { return reports > 0; }));
    EXPECT_GE(Clock::now() - begin, 100ms);
    std::this_thread::sleep_for(250ms);
    EXPECT_EQ(reports, 1);
}

TEST(DeadLoopWatchdogTest, IgnoresManyShortCalls) {
    std::atomic<int> reports = 0;
    DeadLoopWatchdog watchdog;
    watchdog.Start(100ms, [&] { ++reports; });
    Clock::duration longest{}; // longest call; on a busy machine, this thread may not run for a while
    for (auto end = Clock::now() + 250ms; Clock::now() < end; std::this_thread::sleep_for(1ms)) {
        const auto begin = Clock::now();
        watchdog.BeginCall();
        watchdog.EndCall();
        longest = std::max(longest, Clock::now() - begin);
    }
    EXPECT_TRUE(reports == 0 || longest > 50ms);
}

TEST(DeadLoopWatchdogTest, StopsWhileItWaits) {
    DeadLoopWatchdog watchdog;
    const auto begin = Clock::now();
    watchdog.Start(1h, [] {});
    watchdog.BeginCall();
    watchdog.Stop();
    watchdog.Stop();
    EXPECT_LT(Clock::now() - begin, 5min);
}

} // namespace
} // namespace kivo::pyclient
