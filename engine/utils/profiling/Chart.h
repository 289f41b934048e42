#pragma once

#include "engine/utils/profiling/IChartPainter.h"
#include "engine/utils/profiling/ICharts.h"

#include <climits>
#include <deque>
#include <span>
#include <vector>

namespace kivo::utils {

class IPerfSystem;

// One curve.
struct ChartSeries {
    const char *label;
    uint32_t color;     // 0xAARRGGBB
    const char *source; // name of a counter or timer in IPerfSystem
};

struct ChartLayout {
    int x, y, width, height; // pixels
    int timeSpan;            // milliseconds from the left edge to the right one
    int range, grid;         // value at the upper edge, and distance of the grid lines
    float scale;             // factor for the counters' values
    std::span<const ChartSeries> series;
    int rightLabels = INT_MAX; // the labels from this series on are on the right
};

// A chart of values over time.
class Chart final : public IChart {
public:
    // The layout's series must outlive the chart.
    explicit Chart(const ChartLayout &layout);

    void SetArea(int x, int y, int width, int height) override;
    // In units of the scale step. Ignored if `range` is not positive.
    void SetScale(int range, int grid) override;
    void SetVisibleMask(uint32_t mask) override;
    void SetScaleStep(int step) override;
    uint32_t GetVisibleMask() const { return visible_; }

    // Times are in milliseconds and must ascend.
    void AddPoint(int series, double time, float value);
    // Adds the value of each counter in the last frame.
    void Sample(double time, IPerfSystem &counters);
    void Draw(double time, IChartPainter &painter) const;
    void Clear();
    float GetLastValue(int series) const override;

private:
    struct Sampled {
        double time;
        float value;
    };
    using Curve = std::deque<Sampled>;

    bool IsVisible(size_t series) const { return visible_ >> series & 1; }
    float GetScreenY(float units) const;
    void DrawGrid(IChartPainter &painter) const;
    std::vector<ChartPoint> GetLine(const Curve &curve, double time) const;

    const ChartLayout layout_;
    std::vector<Curve> curves_; // only points within the time span
    uint32_t visible_ = UINT32_MAX;
    float left_ = 0, top_ = 0, width_ = 0, height_ = 0;
    int range_ = 1, grid_ = 0; // units
    int scaleStep_ = 4;
};

} // namespace kivo::utils
