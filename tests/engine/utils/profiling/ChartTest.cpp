#include "engine/utils/profiling/ChartMgr.h"

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/framework/Thread.h"
#include "engine/utils/profiling/PerfGraph.h"
#include "engine/utils/profiling/PerfSystem.h"

#include <gtest/gtest.h>

#include <string>

namespace kivo::utils {
namespace {

struct Painter final : IChartPainter {
    std::vector<std::vector<ChartPoint>> lines;
    std::vector<uint32_t> colors;
    std::string texts;

    void FillRect(ChartPoint, ChartPoint, uint32_t) override {}
    void DrawLine(std::span<const ChartPoint> points, uint32_t color) override {
        lines.emplace_back(points.begin(), points.end());
        colors.push_back(color);
    }
    float DrawText(ChartPoint upperCorner, bool endsThere, const char *text, uint32_t) override {
        texts += std::to_string(int(upperCorner.y)) + (endsThere ? " right " : " ") + text + "\n";
        return 9;
    }
};

class ChartTest : public testing::Test {
protected:
    void Sample(Chart &chart, double time, double value) {
        system.BeginFrame();
        system.GetCounter("Draws")->Add(value, 0);
        system.EndFrame();
        chart.Sample(time, system);
    }

    static constexpr ChartSeries kSeries[] = {{"Draws", 0xFF00FF00, "Draws"}, {"None", 0xFF0000FF, "None"}};
    static constexpr ChartLayout kLayout{100, 10, 200, 100, 1000, 50, 10, 0.5f, kSeries};
    PerfSystem system;
    Chart chart{kLayout};
};

TEST_F(ChartTest, DrawsValuesAgainstTime) {
    Sample(chart, 1000, 40);
    Sample(chart, 2000, 60);   // 30 in the chart's scale
    Sample(chart, 2500, 0);    // left out
    Sample(chart, 3000, 1000); // above the range
    Painter painter;
    chart.Draw(3000, painter);
    ASSERT_EQ(painter.lines.size(), 1 + 4 + 1u); // the border, the grid and one curve
    EXPECT_FLOAT_EQ(painter.lines[1][0].y, 90);  // 10 of 50
    EXPECT_EQ(painter.colors.back(), 0xFF00FF00);
    const auto &line = painter.lines.back();
    ASSERT_EQ(line.size(), 2u);
    EXPECT_FLOAT_EQ(line[0].x, 100);
    EXPECT_FLOAT_EQ(line[0].y, 50);
    EXPECT_FLOAT_EQ(line[1].x, 300);
    EXPECT_FLOAT_EQ(line[1].y, 10);
    EXPECT_EQ(painter.texts, "13 Draws 500.00\n23 None 0.00\n");

    chart.SetVisibleMask(2);
    EXPECT_EQ(chart.GetLastValue(0), 0);
    painter = {};
    chart.Draw(3000, painter);
    EXPECT_EQ(painter.texts, "13 None 0.00\n");
}

TEST_F(ChartTest, LimitsScaleAndArea) {
    auto countLines = [&] {
        Painter painter;
        chart.Draw(0, painter);
        return painter.lines.size();
    };
    chart.SetScaleStep(12);
    EXPECT_EQ(countLines(), 5u);
    chart.SetScale(0, 1); // an invalid range changes nothing
    EXPECT_EQ(countLines(), 5u);
    chart.SetScale(100, 0); // no grid
    EXPECT_EQ(countLines(), 1u);
    chart.SetArea(0, 0, -5, -500);
    chart.SetScale(100, -1);
    EXPECT_EQ(countLines(), 1u);
    chart.SetArea(0, 0, 1, INT32_MAX);
    chart.SetScale(INT32_MAX, 1);
    EXPECT_EQ(countLines(), 1u);
}

TEST_F(ChartTest, PlotsTimersWithoutTheirChildren) {
    static double now = 0;
    PerfSystem timers([] { return now; });
    timers.SetMainThread(sys::CurrentThreadId());
    common::g_interfaces.perfSystem = &timers;
    PerfGraph graph;
    auto runFrame = [&] {
        timers.BeginFrame();
        {
            ScopedPerfTimer update(timers.GetTimer("Update"));
            now += 2;
            ScopedPerfTimer other(timers.GetTimer("not in the graph"));
            ScopedPerfTimer script(timers.GetTimer("ScriptUpdate"));
            now += 5;
        }
        timers.EndFrame();
    };
    constexpr int update = 9, script = 10;
    runFrame();
    EXPECT_EQ(graph.GetLastValue(script), 0);
    graph.SetActive(true);
    runFrame();
    EXPECT_EQ(graph.GetLastValue(update), 2);
    EXPECT_EQ(graph.GetLastValue(script), 5);
    graph.SetActive(false);
    runFrame();
    EXPECT_EQ(graph.GetLastValue(script), 0);
    common::g_interfaces.perfSystem = nullptr;
}

TEST_F(ChartTest, SamplesActiveCharts) {
    ChartMgr charts;
    common::g_interfaces.perfSystem = &system;
    system.BeginFrame();
    system.GetCounter("FrameVRam_Texture")->Add(3 << 20, 0);
    system.GetCounter("FrameProfile_LogicRate")->Add(30, 0);
    system.EndFrame();
    charts.Activate(4, true);
    charts.Activate(5, true); // there is no such chart
    charts.SampleAll();
    EXPECT_EQ(charts.GetLastValue(7), 3);
    EXPECT_EQ(charts.GetLastValue(1), 0);
    charts.Activate(0, true);
    charts.SampleAll();
    EXPECT_EQ(charts.GetLastValue(1), 30);
    charts.Activate(4, false);
    EXPECT_EQ(charts.GetLastValue(7), 0);
    EXPECT_EQ(charts.GetLastValue(13), 0);
    common::g_interfaces.perfSystem = nullptr;
}

TEST(PerfGraph, AcceptsAnAreaOnlyWhileActive) {
    PerfGraph graph;
    auto left = [&] {
        Painter painter;
        graph.Draw(0, painter);
        return painter.lines.at(0).at(0).x;
    };
    graph.GetChart().SetArea(50, 50, 100, 100);
    graph.SetActive(true);
    EXPECT_EQ(left(), 20);
    graph.GetChart().SetArea(INT32_MIN, 50, 100, 100);
    EXPECT_EQ(left(), -1e6);
}

} // namespace
} // namespace kivo::utils
