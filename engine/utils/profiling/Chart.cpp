/*
 * Collects timed values for several series and draws them as curves that move to the left as time
 * passes. Values are multiplied by the layout's factor when they are added, and converted to units
 * of the scale step only when drawn, so a new scale step also applies to points already stored.
 * Drawing goes from background and grid to the curves with their labels.
 */
#include "engine/utils/profiling/Chart.h"

#include "engine/framework/Format.h"
#include "engine/utils/profiling/IPerfSystem.h"

#include <algorithm>

namespace kivo::utils {

// The value of ten units, for each scale step.
static constexpr float kScaleSteps[] = {200, 100, 50, 20, 10, 5, 2, 1, 0.5f, 0.2f, 0.1f};

static constexpr uint32_t kBackground = 0x80000000;
static constexpr uint32_t kBorder = 0xFFFFFFFF;
static constexpr uint32_t kGrid = 0x80FFFFFF;

// Only the span of series is copied, not the series themselves. Each series gets a curve with the
// same index.
Chart::Chart(const ChartLayout &layout) : layout_(layout), curves_(layout.series.size()) {
    SetArea(layout.x, layout.y, layout.width, layout.height);
    SetScale(layout.range, layout.grid);
}

void Chart::SetArea(int x, int y, int width, int height) {
    // Far larger than any screen, but small enough that sums do not overflow.
    auto bounded = [](int pixels) { return float(std::clamp(pixels, -1'000'000, 1'000'000)); };
    left_ = bounded(x);
    top_ = bounded(y);
    width_ = bounded(width);
    height_ = bounded(height);
}

void Chart::SetScale(int range, int grid) {
    // Keeps GetScreenY from dividing by zero. A layout with range 0 keeps the defaults of range 1
    // and no grid.
    if (range <= 0) return;
    range_ = range;
    grid_ = grid;
}

void Chart::SetScaleStep(int step) { scaleStep_ = std::clamp(step, 0, int(std::size(kScaleSteps)) - 1); }

void Chart::SetVisibleMask(uint32_t mask) {
    // Clear the series that change, so that they start empty when they are shown again.
    for (size_t i = 0; i < curves_.size(); ++i)
        if ((mask ^ visible_) >> i & 1) curves_[i].clear();
    visible_ = mask;
}

void Chart::AddPoint(int series, double time, float value) {
    Curve &curve = curves_[size_t(series)];
    // The loop below cannot empty the curve, because the new point is never older than the time
    // span.
    curve.push_back({time, value * layout_.scale});
    while (curve.front().time < time - layout_.timeSpan) curve.pop_front();
}

void Chart::Sample(double time, IPerfSystem &counters) {
    for (size_t i = 0; i < curves_.size(); ++i)
        AddPoint(int(i), time, float(counters.GetCounter(layout_.series[i].source)->GetLastValue().first));
}

void Chart::Clear() {
    for (Curve &curve : curves_) curve.clear();
}

float Chart::GetLastValue(int series) const {
    const Curve &curve = curves_[size_t(series)];
    return curve.empty() ? 0 : curve.back().value;
}

float Chart::GetScreenY(float units) const {
    const auto range = float(range_);
    // Zero is at the bottom, and values above the range stay at the upper edge. With top 20,
    // height 120 and range 60, 30 units give 80.
    return top_ + height_ * (range - std::min(units, range)) / range;
}

void Chart::Draw(double time, IChartPainter &painter) const {
    constexpr float margin = 3; // pixels
    DrawGrid(painter);
    float labelTops[] = {top_ + margin, top_ + margin}; // on the left, on the right
    for (size_t i = 0; i < curves_.size(); ++i) {
        if (!IsVisible(i)) continue;
        const ChartSeries &series = layout_.series[i];
        // A single point makes no line, but the label is still drawn.
        if (auto line = GetLine(curves_[i], time); line.size() > 1) painter.DrawLine(line, series.color);
        const std::string label = sys::Format("%s %.2f", series.label, GetLastValue(int(i)));
        const bool isRight = int(i) >= layout_.rightLabels;
        const float x = isRight ? left_ + width_ - margin : left_ + margin;
        // Each side has its own stack, and the returned height moves the next label down. Hidden
        // series leave no gap.
        labelTops[isRight] += painter.DrawText({x, labelTops[isRight]}, isRight, label.c_str(), series.color) + 1;
    }
}

void Chart::DrawGrid(IChartPainter &painter) const {
    const float right = left_ + width_, bottom = top_ + height_;
    painter.FillRect({left_, top_}, {right, bottom}, kBackground);
    const ChartPoint border[] = {{left_, top_}, {left_, bottom}, {right, bottom}, {right, top_}, {left_, top_}};
    painter.DrawLine(border, kBorder);
    constexpr int maxLines = 200; // more would cover the chart
    if (grid_ <= 0 || range_ / grid_ > maxLines) return;
    // Range 60 and grid 10 give lines from 10 to 50, since the border already marks both ends. The
    // 64-bit counter cannot overflow when the range is close to the largest int.
    for (int64_t units = grid_; units < range_; units += grid_) {
        const float y = GetScreenY(float(units));
        const ChartPoint line[] = {{left_, y}, {right, y}};
        painter.DrawLine(line, kGrid);
    }
}

// Returns the points of a curve on the screen. Skips zeros.
std::vector<ChartPoint> Chart::GetLine(const Curve &curve, double time) const {
    std::vector<ChartPoint> line;
    line.reserve(curve.size());
    // Step 4 makes a unit 1. Step 3 makes it 2, so a value of 60 is drawn at 30 units.
    const float unit = kScaleSteps[scaleStep_] / 10;
    for (const Sampled &sampled : curve) {
        // 0 is the right edge and 1 the left one. In a chart at x = 20 with width 160 and a span
        // of 15000, a point 3750 old has age 0.25 and is drawn at 140. Old points are removed only
        // when new ones arrive, so they must be filtered here.
        const double age = (time - sampled.time) / layout_.timeSpan;
        if (sampled.value > 0 && age <= 1)
            line.push_back({left_ + width_ * float(1 - age), GetScreenY(sampled.value / unit)});
    }
    return line;
}

} // namespace kivo::utils
