#pragma once

#include <cstdint>

// Charts over the game's picture: what is measured, against time. Main thread only.

namespace kivo::utils {

class IChartPainter;

class IChart {
public:
    virtual void SetArea(int x, int y, int width, int height) = 0; // pixels
    // The value at the upper edge and the step of the grid.
    virtual void SetScale(int range, int grid) = 0;
    // Bit n shows the n-th series.
    virtual void SetVisibleMask(uint32_t mask) = 0;
    // From 0, where a unit is worth 20, to 10, where it is worth 0.01. At first it is 1.
    virtual void SetScaleStep(int step) = 0;
    // Of one of its series; 0 while that has none.
    virtual float GetLastValue(int series) const = 0;

protected:
    ~IChart() = default;
};

// The time of each frame's parts, in milliseconds.
class IPerfGraph {
public:
    static constexpr int kSeriesCount = 18;

    virtual IChart &GetChart() = 0;
    // By the timer's name; nothing when the graph has no such curve.
    virtual void ShowTimer(const char *name, bool show) = 0;
    virtual void SetActive(bool active) = 0;
    virtual bool IsActive() const = 0;

protected:
    ~IPerfGraph() = default;
};

class IChartMgr {
public:
    static constexpr int kChartCount = 6;
    static constexpr int kSeriesCount = 13; // of all charts together
    // The last chart is an empty frame, into which the game writes the loader's tasks.
    static constexpr int kTaskChart = 5, kTaskChartLeft = 400, kTaskChartTop = 200;

    // A chart that was switched off begins anew.
    virtual void Activate(int chart, bool active) = 0;
    virtual bool IsActive(int chart) const = 0;
    // Once a logic frame.
    virtual void SampleAll() = 0;
    virtual void DrawAll(IChartPainter &painter) = 0;
    // The newest value of an active chart's series; else 0.
    virtual float GetLastValue(int series) const = 0;

protected:
    ~IChartMgr() = default;
};

} // namespace kivo::utils
