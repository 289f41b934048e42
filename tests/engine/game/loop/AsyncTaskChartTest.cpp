#include "engine/game/loop/AsyncTaskChart.h"

#include "engine/game/loader/AsyncLoader.h"
#include "engine/utils/profiling/IChartPainter.h"

#include <gtest/gtest.h>

namespace kivo::game {
namespace {

struct Painter final : utils::IChartPainter {
    void FillRect(utils::ChartPoint, utils::ChartPoint, uint32_t) override {}
    void DrawLine(std::span<const utils::ChartPoint>, uint32_t) override {}
    float DrawText(utils::ChartPoint corner, bool, const char *text, uint32_t) override {
        lines.push_back(std::to_string(int(corner.y)) + ": " + text);
        return 0;
    }
    std::vector<std::string> lines;
};

TEST(AsyncTaskChart, ListsTheLast15Tasks) {
    const std::atomic<int> frame = 0;
    AsyncLoader loader(frame);
    AsyncTaskChart chart;
    chart.Update(loader, false, 7);
    for (int i = 0; i < 16; ++i) chart.OnTaskDone(("task" + std::to_string(i)).c_str(), 1.5, i % 2 == 0);
    Painter painter;
    chart.Draw(loader, painter);
    ASSERT_EQ(painter.lines.size(), 15u);
    EXPECT_EQ(painter.lines[0], "204: 7 -> task1 : 1.500 ms");
    EXPECT_EQ(painter.lines[13], "386: A 7 -> task14 : 1.500 ms");
}

} // namespace
} // namespace kivo::game
