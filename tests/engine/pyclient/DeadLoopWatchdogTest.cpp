#include "engine/pyclient/DeadLoopWatchdog.h"

#include <gtest/gtest.h>

#include <thread>

namespace kivo::pyclient {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

TEST(DeadLoopWatchdogTest, ReportsTheCallThatHangs) {
    std::atomic<int> reports = 0;
    DeadLoopWatchdog watchdog;
    watchdog.Start(100ms, [&] { ++reports; });
    for (auto end = Clock::now() + 250ms; Clock::now() < end;) {
        watchdog.BeginCall();
        watchdog.EndCall();
        std::this_thread::sleep_for(1ms);
    }
    EXPECT_EQ(reports, 0) << "many calls are no long one";

    watchdog.BeginCall();
    const auto begin = Clock::now();
    while (reports == 0 && Clock::now() < begin + 10s) std::this_thread::sleep_for(1ms);
    EXPECT_GE(Clock::now() - begin, 100ms);
    std::this_thread::sleep_for(250ms);
    EXPECT_EQ(reports, 1);
}

TEST(DeadLoopWatchdogTest, StopsWhileItWaits) {
    DeadLoopWatchdog watchdog;
    const auto begin = Clock::now();
    watchdog.Start(1h, [] {});
    watchdog.BeginCall();
    watchdog.Stop();
    watchdog.Stop();
    EXPECT_LT(Clock::now() - begin, 10s);
}

} // namespace
} // namespace kivo::pyclient
