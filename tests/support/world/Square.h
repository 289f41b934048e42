#pragma once

#include "engine/render/IRenderer.h"
#include "engine/render/effect/IStatesCache.h"
#include "engine/render/effect/ITechnique.h"
#include "engine/render/geometry/IPrimitives.h"
#include "engine/render/pipeline/IRenderContext.h"
#include "tests/support/world/Probe.h"

namespace kivo::tests {

// A scene object that draws a square in one color. The square has sides of 2 and faces down the z axis of its node.
template <class Base = Probe>
class Square final : public Base {
public:
    explicit Square(uint32_t color)
        : renderer_(*common::g_interfaces.renderer),
          shape_(*renderer_.CreatePrimitives(render::PrimitiveKind::QuadList, render::MaskPosition)) {
        shape_.Create(1, -1);
        int32_t index = 0;
        for (const math3d::Vector3 corner : {math3d::Vector3{-1, 1, 0}, {1, 1, 0}, {1, -1, 0}, {-1, -1, 0}})
            shape_.SetVertexPC(index++, corner, {});
        shape_.UnlockStreamVertices(0);
        shape_.SetTechnique(
            renderer_.GetSimpleTechnique(render::SimplePosition::World, render::SimpleColor::Constant).get());
        shape_.SetColor(color);
        this->isTransparent = color >> 24 != 255;
        shape_.SetBlendState({.enable = this->isTransparent});
        if (this->isTransparent) shape_.GetRenderContext()->SetSortLayer(render::layer::Transparent);
    }
    ~Square() override { renderer_.ReleasePrimitives(&shape_); }

    void Render(render::ISceneContext &, world::RenderPass pass) override {
        if (this->isTransparent != (pass == world::RenderPass::Transparent)) return;
        shape_.SetWorldMatrix(this->GetSpaceNode()->GetWorldMatrix());
        shape_.Render();
    }

private:
    render::IRenderer &renderer_;
    render::IPrimitives &shape_;
};

} // namespace kivo::tests
