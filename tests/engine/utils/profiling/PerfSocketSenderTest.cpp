#include "engine/utils/profiling/PerfSocketSender.h"

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/framework/Thread.h"
#include "engine/utils/Utils.h"
#include "engine/utils/profiling/ICharts.h"
#include "engine/utils/profiling/PerfSystem.h"
#include "tests/support/Tool.h"

#include <gmock/gmock.h>

#include <atomic>
#include <thread>

namespace kivo::utils {
namespace {

struct Charts final : Utils, IPerfGraph, IChart, IChartMgr {
    IPerfGraph *GetPerfGraph() const override { return const_cast<Charts *>(this); }
    IChartMgr *GetChartMgr() const override { return const_cast<Charts *>(this); }
    IChart &GetChart() override { return *this; }
    void SetArea(int, int, int, int) override {}
    void SetScale(int, int) override {}
    void SetVisibleMask(uint32_t) override {}
    void SetScaleStep(int step) override { scaleStep = step; }
    void ShowTimer(const char *name, bool show) override { shown += name + std::string(show ? "+" : "-"); }
    void SetActive(bool active) override { switched.emplace_back(-1, active); }
    bool IsActive() const override { return false; }
    void Activate(int chart, bool active) override { switched.emplace_back(chart, active); }
    bool IsActive(int) const override { return false; }
    void SampleAll() override {}
    void DrawAll(IChartPainter &) override {}
    float GetLastValue(int) const override { return 0; }
    std::vector<std::pair<int, bool>> switched;
    std::string shown;
    int scaleStep = 0;
};

// Returns a message without its times, for example "2 Update 1".
std::string ReadMessage(tests::Tool &tool) {
    const std::string header = tool.Receive(5);
    const std::string text = tool.Receive(size_t(header[1]));
    return std::to_string(header[0]) + ' ' + text.substr(0, text.find("  "));
}

TEST(PerfSocketSender, SendsFramesAndReceivesCommands) {
    const uint16_t port = tests::FindFreePort();
    std::vector<std::string> messages;
    std::atomic<bool> isDone = false;
    tests::ToolThread viewer(port, [&](tests::Tool &tool) {
        do messages.push_back(ReadMessage(tool));
        while (messages.back() != "6 ");
        using namespace std::literals;
        tool.Send("\1"
                  "0008Update 5"
                  "\1"
                  "0006GPU -1"
                  "\3"
                  "00017"sv);
        tool.Send("\x0A"
                  "0001\1"sv); // turns the graph on
        tool.Send("\x0C"
                  "0002\0"sv); // turns the second chart off, but half of the message arrives later
        tool.Send("x\x0F"
                  "0000c0000"sv); // turns the fifth chart off, followed by an unknown command
        isDone.wait(false);
    });

    Charts charts;
    common::g_interfaces.utils = &charts;
    PerfSystem system;
    system.SetMainThread(sys::CurrentThreadId());
    PerfSocketSender sender;
    EXPECT_EQ(sender.Start(system, port), 0);
    viewer.Await();
    sender.Poll();
    system.BeginFrame();
    {
        ScopedPerfTimer update(system.GetTimer("Update"));
        ScopedPerfTimer script(system.GetTimer("Script"));
    }
    system.GetCounter("Draws");
    system.EndFrame();
    while (charts.switched.size() < 3) sender.Poll();
    isDone = true;
    isDone.notify_one();
    viewer.Join();
    common::g_interfaces.utils = nullptr;
    EXPECT_THAT(messages,
                testing::ElementsAre("1 1 1", "2 Update 1", "2 Script 2", "3 ", "4 1 1", "5 Draws 0 0 0", "6 "));
    EXPECT_EQ(charts.shown, "Update+GPU-");
    EXPECT_EQ(charts.scaleStep, 7);
    EXPECT_THAT(charts.switched, testing::ElementsAre(std::pair(-1, true), std::pair(1, false), std::pair(4, false)));
}

} // namespace
} // namespace kivo::utils
