#pragma once

#include <cstdint>
#include <span>

namespace kivo::utils {

struct ChartPoint {
    float x;
    float y;
};

// Draws on top of the game. Positions are in pixels from the upper left corner, colors are 0xAARRGGBB.
class IChartPainter {
public:
    virtual void FillRect(ChartPoint corner, ChartPoint oppositeCorner, uint32_t color) = 0;
    // Connects the points in their order.
    virtual void DrawLine(std::span<const ChartPoint> points, uint32_t color) = 0;
    // The text starts at the corner, or ends there if `endsThere` is set. Returns its height.
    virtual float DrawText(ChartPoint upperCorner, bool endsThere, const char *text, uint32_t color) = 0;

protected:
    ~IChartPainter() = default;
};

} // namespace kivo::utils
