#include "engine/common/CriticalSection.h"
#include "engine/common/CommonSettings.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/framework/Thread.h"
#include "tests/support/Eventually.h"

#include <gmock/gmock.h>

#include <chrono>
#include <future>
#include <thread>

namespace kivo::common {

// Not in the anonymous namespace, and never inlined, so that the call stack shows these functions by name.
[[gnu::noinline]] void InnerStep(CallStack &stack, size_t skip) {
    stack.Capture(3, skip);
    asm volatile(""); // no tail call
}
[[gnu::noinline]] void OuterStep(CallStack &stack, size_t skip) {
    InnerStep(stack, skip);
    asm volatile("");
}
[[gnu::noinline]] void GameThreadStep(CriticalSection &section) {
    section.Lock();
    asm volatile("");
}

namespace {

using testing::HasSubstr;
using testing::SizeIs;
using namespace std::chrono_literals;

TEST(CallStackTest, NamesFunctionsFromTheInnermostOutwards) {
    for (size_t skip : {0, 1}) {
        CallStack stack;
        OuterStep(stack, skip);
        EXPECT_THAT(stack.GetFrames(), SizeIs(0));
        stack.ResolveIfNeeded();
        ASSERT_THAT(stack.GetFrames(), SizeIs(3));
        EXPECT_THAT(stack.GetFrames()[0].symbol, HasSubstr(skip ? "OuterStep" : "InnerStep"));
        EXPECT_THAT(stack.GetFrames()[0].module, HasSubstr("test_common"));
    }
    CallStack here(1, 0);
    ASSERT_THAT(here.GetFrames(), SizeIs(1));
    EXPECT_THAT(here.GetFrames()[0].symbol, HasSubstr("TestBody"));
}

TEST(CallStackTest, EndsAtTheStartOfTheThread) {
    CallStack stack;
    std::thread([&] { EXPECT_LT(stack.Capture(100, 0), CallStack::kMaxAddresses); }).join();
    stack.ResolveIfNeeded();
    EXPECT_GE(stack.GetFrames().size(), 1u);
}

struct BlockedReport {
    int count = 0;
    double waitedMs = 0;
    std::string firstFrame;
};
BlockedReport report;

struct CriticalSectionTest : testing::Test {
    CommonSettings settings{.gameThreadId = sys::CurrentThreadId(),
                            .blockingThresholdMs = 20,
                            .onBlocked = [](CriticalSection &lock, double waitedMs) {
                                ++report.count;
                                report.waitedMs = waitedMs;
                                report.firstFrame = lock.GetGameThreadStack().GetFrames().at(0).symbol;
                            }};
    CriticalSection section;

    void SetUp() override {
        report = {};
        g_interfaces.commonSettings = &settings;
    }
    void TearDown() override { g_interfaces.commonSettings = nullptr; }

    // Another thread waits for the lock, while this thread holds it for `time`.
    void MakeOtherThreadWait(std::chrono::milliseconds time) {
        std::promise<void> asking;
        std::thread other([&] {
            asking.set_value();
            ScopedLock lock(section);
        });
        asking.get_future().wait();
        std::this_thread::sleep_for(time);
        section.Unlock();
        other.join();
    }
};

TEST_F(CriticalSectionTest, ReportsWhereTheGameThreadBlockedAnother) {
    // On a busy machine, the other thread may only ask for the lock when it is free again.
    EXPECT_TRUE(tests::Eventually([&] {
        GameThreadStep(section);
        MakeOtherThreadWait(60ms);
        return report.count > 0;
    }));
    EXPECT_EQ(report.count, 1);
    EXPECT_GE(report.waitedMs, 20);
    EXPECT_THAT(report.firstFrame, HasSubstr("GameThreadStep"));
}

TEST_F(CriticalSectionTest, DoesNotReportShortWaits) {
    settings.blockingThresholdMs = 10000;
    GameThreadStep(section);
    MakeOtherThreadWait(1ms);
    EXPECT_EQ(report.count, 0);
}

TEST_F(CriticalSectionTest, DoesNotReportLocksOfOtherThreads) {
    settings.gameThreadId = 0;
    section.Lock();
    MakeOtherThreadWait(60ms);
    EXPECT_EQ(report.count, 0);
}

TEST_F(CriticalSectionTest, IsRecursiveWithAndWithoutAMonitor) {
    for (CommonSettings *record : {&settings, static_cast<CommonSettings *>(nullptr)}) {
        g_interfaces.commonSettings = record;
        section.Lock();
        section.Lock();
        section.Unlock();
        std::atomic<bool> entered = false;
        std::thread other([&] {
            ScopedLock lock(section);
            entered = true;
        });
        std::this_thread::sleep_for(5ms);
        EXPECT_FALSE(entered);
        section.Unlock();
        other.join();
        EXPECT_TRUE(entered);
    }
}

} // namespace
} // namespace kivo::common
