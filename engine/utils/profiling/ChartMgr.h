#pragma once

#include "engine/utils/profiling/Chart.h"

#include <vector>

namespace kivo::utils {

// Has charts for frame rates, triangles, draw calls, particles, video memory, and loader tasks, in this order. Also
// draws the PerfGraph.
class ChartMgr final : public IChartMgr {
public:
    static ChartMgr &Instance();
    ChartMgr();

    void Activate(int chart, bool active) override;
    bool IsActive(int chart) const override {
        return size_t(chart) < places_.size() && places_[size_t(chart)].isActive;
    }
    void SampleAll() override;
    void DrawAll(IChartPainter &painter) override;
    float GetLastValue(int series) const override;

private:
    struct Place {
        Chart chart;
        bool isActive = false;
    };
    std::vector<Place> places_;
};

} // namespace kivo::utils
