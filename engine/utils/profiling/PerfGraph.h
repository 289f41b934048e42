#pragma once

#include "engine/utils/profiling/Chart.h"
#include "engine/utils/profiling/IPerfSystem.h"

#include <array>

namespace kivo::utils {

// Shows the time of each timer in every drawn frame, without the time of other timers in the graph that ran inside it.
class PerfGraph final : public IPerfGraph, IChart, IPerfListener {
public:
    static PerfGraph &Instance();
    PerfGraph();

    IChart &GetChart() override { return *this; }
    void Draw(double time, IChartPainter &painter) const { chart_.Draw(time, painter); }
    float GetLastValue(int series) const override { return chart_.GetLastValue(series); }
    void ShowTimer(const char *name, bool show) override;
    void SetActive(bool active) override;
    bool IsActive() const override { return isActive_; }

private:
    struct Row {
        const IPerfTimer *timer = nullptr; // null if nothing has used the timer yet
        double innerTime = 0;
    };

    // Ignored while the graph is inactive, except for SetScaleStep.
    void SetArea(int x, int y, int width, int height) override;
    void SetScale(int range, int grid) override;
    void SetVisibleMask(uint32_t mask) override;
    void SetScaleStep(int step) override { chart_.SetScaleStep(step); }

    void OnBeginFrame(int frame, int openFrames) override;
    void OnTimer(const IPerfTimer &timer) override;
    void OnNode(const IPerfTimer *, double, double) override {}
    void OnNodeEnd() override {}
    void OnTreeEnd() override;
    void OnBeginCounters(int, int) override {}
    void OnCounter(const char *, int, int) override {}
    void OnEnd() override {}

    Row *FindRow(const IPerfTimer &timer);

    Chart chart_;
    std::array<Row, kSeriesCount> rows_;
    bool isActive_ = false;
    bool isRegistered_ = false;
    bool isDrawn_ = false; // whether the reported frame was drawn
};

} // namespace kivo::utils
