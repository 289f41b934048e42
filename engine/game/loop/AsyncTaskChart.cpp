#include "engine/game/loop/AsyncTaskChart.h"

#include "engine/framework/Format.h"
#include "engine/utils/profiling/IChartPainter.h"
#include "engine/utils/profiling/ICharts.h"

#include <utility>

namespace kivo::game {

AsyncTaskChart &AsyncTaskChart::Instance() {
    static AsyncTaskChart &chart = *new AsyncTaskChart;
    return chart;
}

void AsyncTaskChart::Update(IAsyncLoader &loader, bool isActive, int frame) {
    frame_ = frame;
    if (std::exchange(isListening_, isActive) != isActive) loader.SetTaskListener(isActive ? this : nullptr);
}

void AsyncTaskChart::OnTaskDone(const char *name, double milliseconds, bool asynchronous) {
    constexpr size_t mostLines = 15;
    std::string line =
        sys::Format("%s%d -> %.400s : %.3f ms", asynchronous ? "A " : "", frame_.load(), name, milliseconds);
    const std::lock_guard lock(mutex_);
    if (history_.size() == mostLines) history_.pop_front();
    history_.push_back(std::move(line));
}

void AsyncTaskChart::Draw(const IAsyncLoader &loader, utils::IChartPainter &painter) {
    constexpr size_t mostWaiting = 5;
    constexpr float lineHeight = 14;
    utils::ChartPoint pen{utils::IChartMgr::kTaskChartLeft + 6, utils::IChartMgr::kTaskChartTop + 4};
    const auto write = [&](const char *line, uint32_t color) {
        painter.DrawText(pen, false, line, color);
        pen.y += lineHeight;
    };
    {
        const std::lock_guard lock(mutex_);
        for (const std::string &line : history_) write(line.c_str(), 0xff00ff00);
    }
    for (const common::SharedString &name : loader.GetQueuedNames(mostWaiting)) {
        if (name.View().empty()) break;
        write(name.c_str(), 0xffff0000);
    }
}

} // namespace kivo::game
