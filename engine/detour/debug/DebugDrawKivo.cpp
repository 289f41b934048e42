#include "engine/detour/debug/DebugDrawKivo.h"

#include "engine/render/IRenderer.h"
#include "engine/render/effect/IStatesCache.h"
#include "engine/render/effect/ITechnique.h"
#include "engine/render/pipeline/IRenderContext.h"

#include <utility>

namespace kivo::detour {

using common::g_interfaces;

// --- PrimitiveBatch

void PrimitiveBatch::Release::operator()(render::IPrimitives *primitives) const {
    if (g_interfaces.renderer) g_interfaces.renderer->ReleasePrimitives(primitives);
}

void PrimitiveBatch::Add(std::initializer_list<Vector3> corners, uint32_t color) {
    for (const Vector3 &corner : corners) vertices_.push_back({corner, color});
    isChanged_ = true;
}

void PrimitiveBatch::Clear() {
    vertices_ = std::vector<Vertex>();
    primitives_.reset();
    isChanged_ = false;
}

void PrimitiveBatch::Upload() {
    render::IRenderer &renderer = *g_interfaces.renderer;
    primitives_.reset(renderer.CreatePrimitives(kind_, render::MaskPosition | render::MaskColor));
    if (!primitives_ || !primitives_->Create(-1, int32_t(vertices_.size()))) return primitives_.reset();
    for (int32_t i = 0; const auto &[position, color] : vertices_) primitives_->SetVertexPC(i++, position, color);
    primitives_->UnlockStreamVertices(0);

    primitives_->SetWorldMatrix(math3d::kIdentity);
    primitives_->SetTechnique(
        renderer.GetSimpleTechnique(render::SimplePosition::World, render::SimpleColor::VertexConstantAlpha).get());
    primitives_->SetColor(uint32_t(alpha_) << 24 | 0xFFFFFF);
    primitives_->SetBlendState({.enable = true});
    primitives_->SetDepthState({.write = false});
    primitives_->SetRasterState({.cullMode = isTwoSided_ ? fx::CullNone : fx::CullBack});
    primitives_->GetRenderContext()->SetDepthBias(-0.001f);
}

void PrimitiveBatch::Render() {
    if (std::exchange(isChanged_, false)) Upload();
    if (primitives_) primitives_->Render();
}

// --- DebugDrawKivo

void DebugDrawKivo::Clear() {
    for (PrimitiveBatch *sketch : {&triangles_, &lines_, &quads_, &points_}) sketch->Clear();
}

void DebugDrawKivo::Render() {
    triangles_.Render();
    quads_.Render();
    if (!hidesLinesAndPoints) lines_.Render(), points_.Render();
}

void DebugDrawKivo::vertex(const float *position, unsigned color) { Add(ToVector(position), color); }

void DebugDrawKivo::Add(const Vector3 &position, unsigned color) {
    if (count_ == 0) color_ = (color & 0xFF) << 16 | (color >> 8 & 0xFFFF) | (color & 0xFF000000);
    corners_[count_++] = position + origin;
    const auto &[a, b, c, d] = corners_;
    if (kind_ == DU_DRAW_POINTS) {
        constexpr Vector3 kAcross = {1, 0, 1}, kBack = {-1, 0, 1};
        points_.Add({a - kAcross, a + kBack, a + kAcross, a - kAcross, a + kAcross, a - kBack}, color_);
    } else if (kind_ == DU_DRAW_LINES && count_ == 2) {
        lines_.Add({a, b}, color_);
    } else if (kind_ == DU_DRAW_TRIS && count_ == 3) {
        triangles_.Add({a, b, c}, (color_ & 0xFFFFFF) | 0x80000000);
    } else if (count_ == 4) {
        quads_.Add({a, c, b, a, d, c}, color_);
    } else {
        return;
    }
    count_ = 0;
}

} // namespace kivo::detour
