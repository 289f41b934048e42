#pragma once

#include <cstdint>

// Charts of performance data over time, drawn on top of the game. Main thread only.

namespace kivo::utils {

class IChartPainter;

class IChart {
public:
    virtual void SetArea(int x, int y, int width, int height) = 0; // pixels
    // Sets the value at the upper edge and the distance of the grid lines.
    virtual void SetScale(int range, int grid) = 0;
    // Bit n shows the n-th series.
    virtual void SetVisibleMask(uint32_t mask) = 0;
    // Sets the value of a unit, from 20 (step 0) to 0.01 (step 10). The default is 1.
    virtual void SetScaleStep(int step) = 0;
    // Returns the newest value of a series, or 0 if it has none.
    virtual float GetLastValue(int series) const = 0;

protected:
    ~IChart() = default;
};

// Shows how long the parts of each frame take, in milliseconds.
class IPerfGraph {
public:
    static constexpr int kSeriesCount = 18;

    virtual IChart &GetChart() = 0;
    // Shows or hides a timer by name. Ignored if the graph does not have it.
    virtual void ShowTimer(const char *name, bool show) = 0;
    virtual void SetActive(bool active) = 0;
    virtual bool IsActive() const = 0;

protected:
    ~IPerfGraph() = default;
};

class IChartMgr {
public:
    static constexpr int kChartCount = 6;
    static constexpr int kSeriesCount = 13; // total of all charts
    // The last chart is only an empty frame. The game writes the loader's tasks into it.
    static constexpr int kTaskChart = 5, kTaskChartLeft = 400, kTaskChartTop = 200;

    // Switching a chart off clears it.
    virtual void Activate(int chart, bool active) = 0;
    virtual bool IsActive(int chart) const = 0;
    // Call once per logic frame.
    virtual void SampleAll() = 0;
    virtual void DrawAll(IChartPainter &painter) = 0;
    // Returns the newest value of a series, or 0 if its chart is not active. Series are numbered across all charts.
    virtual float GetLastValue(int series) const = 0;

protected:
    ~IChartMgr() = default;
};

} // namespace kivo::utils
