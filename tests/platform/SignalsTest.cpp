#include "platform/Signals.h"

#include "platform/Process.h"

#include <gtest/gtest.h>

#include <atomic>
#include <csignal>
#include <thread>
#include <unistd.h>

namespace platform {
namespace {

std::atomic<int> failedThreads = 0;

void WaitForSecondFailure(CrashSignal, int, const ExceptionPointers &) {
    constexpr int exitCode = 7;
    if (++failedThreads == 2) EndProcess(exitCode);
    for (;;) pause();
}

TEST(SignalsDeathTest, WaitsForATerminationSignal) {
    EXPECT_EXIT((ExitOnTerminationSignal(), std::raise(SIGTERM), std::abort()), testing::ExitedWithCode(0), "");
}

TEST(SignalsDeathTest, CatchesASecondCrashDuringTheHandler) {
    auto fail = [] {
        CatchCrashSignal(CrashSignal::SegmentFault, WaitForSecondFailure);
        std::thread other([] { std::raise(SIGSEGV); });
        std::raise(SIGSEGV);
    };
    EXPECT_EXIT(fail(), testing::ExitedWithCode(7), "");
}

} // namespace
} // namespace platform
