#pragma once

#include <cstdint>
#include <span>

namespace kivo::utils {

struct ChartPoint {
    float x;
    float y;
};

// Draws over the game's picture. Pixels from the upper left corner; colours are 0xAARRGGBB.
class IChartPainter {
public:
    virtual void FillRect(ChartPoint corner, ChartPoint oppositeCorner, uint32_t colour) = 0;
    // From each point to the next.
    virtual void DrawLine(std::span<const ChartPoint> points, uint32_t colour) = 0;
    // The text lies to the right of the corner, or ends there. Answers its height.
    virtual float DrawText(ChartPoint upperCorner, bool endsThere, const char *text, uint32_t colour) = 0;

protected:
    ~IChartPainter() = default;
};

} // namespace kivo::utils
