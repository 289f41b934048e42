#pragma once

#include "engine/utils/profiling/Chart.h"
#include "engine/utils/profiling/IPerfSystem.h"

#include <array>

namespace kivo::utils {

// Each timer's own time in every drawn frame: without that of the graph's other timers inside it.
class PerfGraph final : public IPerfGraph, IPerfListener {
public:
    static PerfGraph &Instance();
    PerfGraph();

    Chart &GetChart() override { return chart_; }
    void ShowTimer(const char *name, bool show) override;
    void SetActive(bool active) override;
    bool IsActive() const { return isActive_; }

private:
    struct Row {
        const IPerfTimer *timer = nullptr; // null until it has been asked for
        double innerTime = 0;
    };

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
    bool isDrawn_ = false; // the frame that is being reported
};

} // namespace kivo::utils
