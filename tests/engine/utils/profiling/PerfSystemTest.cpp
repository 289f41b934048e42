#include "engine/utils/profiling/PerfSystem.h"

#include "engine/framework/Thread.h"
#include "engine/utils/profiling/PerfLogger.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/GermanNumbers.h"
#include "tests/support/TempFolder.h"

#include <gtest/gtest.h>

#include <thread>

namespace kivo::utils {
namespace {

double now = 0;

struct Listener final : IPerfListener {
    std::string text;

    void Add(const std::string &part) { text += part + " "; }
    void OnBeginFrame(int frame, int) override { Add("frame" + std::to_string(frame)); }
    void OnTimer(const IPerfTimer &timer) override { Add(timer.GetName()); }
    void OnNode(const IPerfTimer *timer, double time, double childTime) override {
        Add((timer ? timer->GetName() : "root") + std::to_string(int(time)) + "/" + std::to_string(int(childTime)));
        Add("(");
    }
    void OnNodeEnd() override { Add(")"); }
    void OnTreeEnd() override { Add("counters"); }
    void OnBeginCounters(int, int) override {}
    void OnCounter(const char *name, int first, int) override { Add(name + std::to_string(first)); }
    void OnEnd() override { Add("end"); }
};

class PerfSystemTest : public testing::Test {
protected:
    PerfSystemTest() { system.SetMainThread(sys::CurrentThreadId()); }

    // Lets time pass in a timer, and in the code that runs inside of it.
    template <class Inside = void (*)()>
    void Run(
        const char *timer, double milliseconds, Inside inside = [] {}) {
        ScopedPerfTimer scope(system.GetTimer(timer));
        now += milliseconds;
        inside();
    }
    void RunFrame(double milliseconds = 1) {
        system.BeginFrame();
        Run("Render", milliseconds);
        system.GetCounter("Draws")->Add(milliseconds * 10, 0);
        system.EndFrame();
        system.AfterFrame();
    }

    PerfSystem system{[] { return now; }};
};

TEST_F(PerfSystemTest, SendsMarksToTheirLibrary) {
    const tests::GermanNumbers german;
    tests::TempFolder folder;
    tests::CapturedLog log;
    system.StartMarks("NotThere.dll");
    EXPECT_TRUE(log.Lines().empty());
    system.StartMarks("heapsentry.dll");
    EXPECT_TRUE(log.Has("Mark API load error."));
    system.Mark(0, 0, u"");

    system.StartMarks("Scenario.Native.dll");
    EXPECT_TRUE(log.Has("XPerf Event Provider enabled."));
    system.BeginFrame();
    system.Mark(2, 3, u"");
    Run("Update", 1, [&] { Run("脚本", 2.5); });
    system.EndFrame();
    EXPECT_EQ(folder.Read("marks.txt"), "300000002 ''\n"
                                        "7 '1 1'\n"
                                        "6 'Update 1 1  3.500'\n"
                                        "9 'Update 1  3.500  2.500'\n"
                                        "9 '<811a><672c> 2  2.500  0.000'\n"
                                        "8\n");
}

TEST_F(PerfSystemTest, ReportsEachFrameToListenersOnce) {
    Listener listener;
    system.AddListener(&listener);
    system.GetCounter("Draws")->Add(5, 0);
    system.BeginFrame();
    Run("Update", 1, [&] {
        Run("Script", 2);
        Run("Script", 3);
    });
    EXPECT_EQ(listener.text, "");
    system.GetCounter("Draws")->Add(7e9, 0); // more than an int
    system.EndFrame();
    EXPECT_EQ(listener.text, "frame1 Script Update root0/0 ( Update6/5 ( Script5/0 ( ) ) ) counters Draws0 end ");
    EXPECT_EQ(system.FindTimer("Script")->GetParent(), system.FindTimer("Update"));
    EXPECT_EQ(system.FindTimer("Script")->GetLastValue().first, 5);
    EXPECT_EQ(system.FindCounter("Draws")->GetLastValue().first, 7e9);
    EXPECT_EQ(system.FindCounter("Draws")->GetValue().first, 0);

    // The same frame is drawn again. There must be no report, and the values of the last frame must not change.
    listener.text.clear();
    Run("Render", 9);
    system.EndFrame();
    EXPECT_EQ(listener.text, "");
    EXPECT_EQ(system.FindTimer("Script")->GetLastValue().first, 5);

    // A frame that is never drawn is included in the report of the next one.
    system.BeginFrame();
    system.BeginFrame();
    EXPECT_EQ(listener.text, "frame2 Render Script Update root0/0 ( ) counters Draws2147483647 end ");
}

TEST_F(PerfSystemTest, SupportsTimersThatAreNotNested) {
    IPerfTimer *outer = system.GetTimer("outer"), *inner = system.GetTimer("inner");
    system.BeginFrame();
    inner->Stop();
    outer->Start();
    inner->Start();
    now += 2;
    outer->Stop();
    inner->Stop();
    EXPECT_EQ(outer->GetValue().first, 2);
    EXPECT_EQ(inner->GetValue().first, 0);

    // A timer that runs inside of itself counts only once.
    Run("outer", 1, [&] { Run("outer", 4); });
    EXPECT_EQ(outer->GetValue().first, 7);

    // The frame ends while a timer is running.
    outer->Start();
    system.EndFrame();
    outer->Stop();
    EXPECT_EQ(outer->GetLastValue().first, 7);
}

TEST_F(PerfSystemTest, OtherThreadsUseCountersButNotTimers) {
    constexpr int kRounds = 2000;
    system.BeginFrame();
    std::thread loader([&] {
        for (int i = 0; i < kRounds; ++i) {
            ScopedPerfTimer scope(system.GetTimer(("load" + std::to_string(i % 50)).c_str()));
            system.GetCounter("Loaded")->Add(1, 0);
        }
    });
    IPerfCounter *loaded = system.GetCounter("Loaded");
    while (loaded->GetValue().first < kRounds) {
        Run("Render", 1);
        EXPECT_FALSE(system.GetTimers().List().empty());
    }
    loader.join();
    system.EndFrame();
    EXPECT_EQ(loaded->GetLastValue().first, kRounds);
    EXPECT_EQ(system.FindTimer("load7")->GetParent(), nullptr);
    EXPECT_EQ(system.FindTimer("load7")->GetValue().first, 0);
}

TEST_F(PerfSystemTest, LogsSlowFrames) {
    const tests::GermanNumbers german;
    tests::CapturedLog log;
    PerfLogger logger;
    system.AddListener(&logger);
    RunFrame(60);
    EXPECT_TRUE(log.Lines().empty());
    system.BeginFrame();
    Run("Update", 1, [&] { Run("Script", 70); });
    system.EndFrame();
    std::string text;
    for (const auto &line : log.Lines()) text += line.text + "|";
    EXPECT_EQ(text, "===PERFTIMER=== [    2:1]|[Update]  1.000 71.000|  [Script] 70.000|");
}

TEST_F(PerfSystemTest, TimersRemainValidAfterRelease) {
    IPerfTimer *timer = system.GetTimer("Render");
    system.Release();
    EXPECT_FALSE(system.IsEnabled());
    EXPECT_EQ(system.FindTimer("Render"), nullptr);
    ScopedPerfTimer scope(timer);
    EXPECT_STREQ(timer->GetName(), "Render");
}

TEST_F(PerfSystemTest, ReportsDoNotDependOnTheLocale) {
    const tests::GermanNumbers german;
    tests::TempFolder folder;
    folder.Write("counter_info.csv", "of an earlier run");
    folder.Write("output_setting.ini", "[Items]\nRender=1\nUpdate=0"); // without a line break at the end
    system.GetReports().ReadSettings();
    system.SetReportInterval(10);
    for (int frame = 1; frame <= 31; ++frame) {
        if (frame == 25) system.GetCounter("Late");
        RunFrame(frame);
    }
    system.SetReportInterval(1);
    for (int frame = 32; frame <= 33; ++frame) RunFrame(frame);
    const std::string frames = "\xD6\xA1\xCA\xFD";
    EXPECT_EQ(folder.Read("counter_info.csv"), "of an earlier run");
    EXPECT_EQ(folder.Read("counter_info_0.csv"),
              frames + ",Draws\n1,10\n11,110\n21,210,Late\n31,310,0\n32,320,0\n33,330,0");
    EXPECT_EQ(folder.Read("memory_info.csv"),
              frames + ",Render\n1,1.0000\n11,11.0000\n21,21.0000\n31,31.0000\n32,32.0000\n33,33.0000");
    EXPECT_EQ(folder.Read("output_setting.ini"), "[Items]\nRender=1\nUpdate=0\nDraws=0\nLate=0\n");
}

TEST_F(PerfSystemTest, CreatesTheFileOfItsItems) {
    tests::TempFolder folder;
    RunFrame();
    system.GetReports().WriteItems();
    EXPECT_EQ(folder.Read("output_setting.ini"), "[Items]\nDraws=0\nRender=0\n");
}

} // namespace
} // namespace kivo::utils
