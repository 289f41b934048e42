#pragma once

#include "engine/utils/profiling/IChartPainter.h"

#include <memory>

namespace kivo::image {
class Surface;
}

namespace kivo::render {

// A transparent picture that charts are painted on. Main thread only, for its texts.
class ChartCanvas final : public utils::IChartPainter {
public:
    ChartCanvas(uint32_t width, uint32_t height) : width_(int(width)), height_(int(height)) {}

    void FillRect(utils::ChartPoint corner, utils::ChartPoint oppositeCorner, uint32_t colour) override;
    void DrawLine(std::span<const utils::ChartPoint> points, uint32_t colour) override;
    float DrawText(utils::ChartPoint upperCorner, bool endsThere, const char *text, uint32_t colour) override;

    // Colours are multiplied by their alpha. Null when nothing was painted.
    const std::shared_ptr<image::Surface> &GetSurface() const { return surface_; }

private:
    void DrawSegment(utils::ChartPoint from, utils::ChartPoint to, uint32_t colour);
    static constexpr int kFullCoverage = 255;

    // Does nothing outside the picture.
    void Blend(int x, int y, uint32_t colour, int coverage = kFullCoverage);

    const int width_;
    const int height_;
    std::shared_ptr<image::Surface> surface_;
};

} // namespace kivo::render
