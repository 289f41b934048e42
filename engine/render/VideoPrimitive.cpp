/*
 * Draws one quad over the whole window, with corners given directly in clip space and a technique
 * set once in the constructor. Queue renders it for the first step on the back buffer, at the low
 * end of a layer band that depends on the type of that step.
 */
#include "engine/render/VideoPrimitive.h"

#include "engine/render/effect/ITechnique.h"
#include "engine/render/geometry/IPrimitives.h"
#include "engine/render/pipeline/IRenderContext.h"
#include "engine/render/pipeline/StepQueue.h"

namespace kivo::render {

VideoPrimitive::VideoPrimitive(IRenderer &renderer)
    : renderer_(renderer),
      quad_(*renderer.CreatePrimitives(PrimitiveKind::TriangleStrip, MaskPosition | MaskColor | MaskTexCoord)) {
    constexpr math3d::Vector2 corners[] = {{1, 1}, {1, -1}, {-1, 1}, {-1, -1}}; // of clip space, at the far plane
    quad_.Create(2, std::size(corners));
    // Clip space has y upwards and the picture has v downwards, so v is flipped: corner (-1, 1)
    // gets (0, 0) and corner (1, -1) gets (1, 1).
    for (int32_t index = 0; const auto [x, y] : corners)
        quad_.SetVertexPCT(index++, {x, y, 1}, (1 + x) / 2, (1 - y) / 2, 0xffffffff);
    quad_.UnlockStreamVertices(0);
    quad_.SetTechnique(renderer.CreateTechniqueByFile("common/shader/video_prim.fx", "TShader", nullptr, true).get());
}

VideoPrimitive::~VideoPrimitive() { renderer_.ReleasePrimitives(&quad_); }

void VideoPrimitive::Queue(StepQueue &steps) {
    steps.VisitFirstOnBackBuffer([&](StepType type) {
        constexpr uint8_t lowest = 8; // distance of a band's lowest layer from its middle
        // The layer has to be set before Render. A first step of type UI uses the GUI band, as the
        // background band is meant for the other steps.
        quad_.GetRenderContext()->SetSortLayer((type == StepType::UI ? layer::Gui : layer::Background) - lowest);
        quad_.Render();
    });
}

} // namespace kivo::render
