#include "engine/game/loop/ChartPainter.h"

#include "engine/device/KivoDevice.h"
#include "engine/render/IRenderer.h"
#include "engine/render/effect/IStatesCache.h"
#include "engine/render/effect/ITechnique.h"
#include "engine/render/font/IFont.h"
#include "engine/render/geometry/IPrimitives.h"
#include "engine/render/pipeline/IRenderContext.h"

namespace kivo::game {

using namespace render;
using utils::ChartPoint;

namespace {

IPrimitives *CreateScreenShapes(IRenderer &renderer, PrimitiveKind kind) {
    IPrimitives *shapes = renderer.CreatePrimitives(kind, MaskPositionT | MaskColor);
    const TechniquePtr technique = renderer.GetSimpleTechnique(SimplePosition::Screen, SimpleColor::Vertex);
    technique->SetName("Chart");
    shapes->SetTechnique(technique.get());
    shapes->SetBlendState({.enable = true});
    shapes->SetDepthState({.test = false, .write = false});
    shapes->SetRasterState({.cullMode = fx::CullNone});
    return shapes;
}

} // namespace

ChartPainter::~ChartPainter() {
    for (const Shapes *shapes : {&areas_, &lines_})
        if (shapes->primitives) renderer_.ReleasePrimitives(shapes->primitives);
}

void ChartPainter::FillRect(ChartPoint a, ChartPoint b, uint32_t color) {
    for (const ChartPoint corner : {a, {b.x, a.y}, b, a, b, {a.x, b.y}}) areas_.vertices.push_back({corner, color});
}

void ChartPainter::DrawLine(std::span<const ChartPoint> points, uint32_t color) {
    for (size_t i = 1; i < points.size(); ++i)
        for (const ChartPoint end : {points[i - 1], points[i]})
            lines_.vertices.push_back({{end.x + 0.5f, end.y + 0.5f}, color}); // through the centers of the pixels
}

float ChartPainter::DrawText(ChartPoint upperCorner, bool endsThere, const char *text, uint32_t color) {
    if (!font_) {
        font_ = renderer_.SetFont("default_font");
        renderer_.PushTextLayer(layer::TopGui);
    }
    if (endsThere) upperCorner.x -= font_->GetTextWidth(text, 1, foundation::Encoding::Utf8);
    font_->DrawText(text, {.x = upperCorner.x, .y = upperCorner.y, .color = color});
    return font_->GetHeight(1);
}

void ChartPainter::Submit() {
    Submit(areas_, PrimitiveKind::TriangleList);
    Submit(lines_, PrimitiveKind::LineList);
    if (std::exchange(font_, nullptr)) renderer_.PopTextLayer();
}

void ChartPainter::Submit(Shapes &shapes, PrimitiveKind kind) {
    if (shapes.vertices.empty()) return;
    if (!shapes.primitives) shapes.primitives = CreateScreenShapes(renderer_, kind);
    IPrimitives &primitives = *shapes.primitives;
    if (const size_t count = shapes.vertices.size(); count > shapes.room)
        shapes.room = primitives.Create(-1, int32_t(2 * count)) ? 2 * count : 0;

    const float shift = device::KivoDevice::Current()->GetCaps().halfPixelOffset ? 0.5f : 0;
    for (int32_t index = 0; const auto &[place, color] : shapes.vertices)
        primitives.SetVertexPC(index++, {place.x - shift, place.y - shift, 0}, color);
    primitives.UnlockStreamVertices(0);
    primitives.SetVertexCount(int32_t(shapes.vertices.size()));
    primitives.GetRenderContext()->SetSortLayer(layer::Gui);
    primitives.Render();
    shapes.vertices.clear();
}

} // namespace kivo::game
