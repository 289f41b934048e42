#pragma once

#include "engine/utils/profiling/IChartPainter.h"

#include <memory>
#include <vector>

namespace kivo::render {
class IFont;
class IPrimitives;
class IRenderer;
enum class PrimitiveKind : uint32_t;
} // namespace kivo::render

namespace kivo::game {

// Draws charts with the renderer's immediate primitives and its default font. All areas are drawn at once, then all
// lines over them, then the texts.
class ChartPainter final : public utils::IChartPainter {
public:
    explicit ChartPainter(render::IRenderer &renderer) : renderer_(renderer) {}
    ~ChartPainter();

    void FillRect(utils::ChartPoint corner, utils::ChartPoint oppositeCorner, uint32_t color) override;
    void DrawLine(std::span<const utils::ChartPoint> points, uint32_t color) override;
    float DrawText(utils::ChartPoint upperCorner, bool endsThere, const char *text, uint32_t color) override;

    // Adds everything that was painted since the last call to the current render step, which must be a UI step. Call
    // once per frame.
    void Submit();

private:
    struct Vertex {
        utils::ChartPoint place;
        uint32_t color;
    };
    struct Shapes {
        std::vector<Vertex> vertices;
        render::IPrimitives *primitives = nullptr; // created when first needed
        size_t room = 0;                           // in vertices
    };

    void Submit(Shapes &shapes, render::PrimitiveKind kind);

    render::IRenderer &renderer_;
    Shapes areas_, lines_;
    std::shared_ptr<render::IFont> font_; // set from the first text of a frame to its end
};

} // namespace kivo::game
