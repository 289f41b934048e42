#include "engine/physics2d/box/KivoDebugDrawer.h"

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/math3d/Matrix.h"
#include "engine/render/IRenderer.h"
#include "engine/render/geometry/IPrimitives.h"
#include "engine/render/material/ITechnique.h"

#include <numbers>
#include <utility>

namespace kivo::physics2d {

using common::g_interfaces;

KivoDebugDrawer::~KivoDebugDrawer() {
    if (lines_ && g_interfaces.renderer) g_interfaces.renderer->ReleasePrimitives(lines_);
}

bool KivoDebugDrawer::Begin() {
    render::IRenderer *renderer = g_interfaces.renderer;
    count_ = 0;
    if (!renderer || lines_) return renderer;
    lines_ = renderer->CreatePrimitives(render::PrimitiveKind::LineList, render::MaskPosition | render::MaskColor);
    if (lines_ && !lines_->Create(kMostLines, -1)) renderer->ReleasePrimitives(std::exchange(lines_, nullptr));
    if (!lines_) return false;
    lines_->SetTechnique(
        renderer->GetSimpleTechnique(render::SimplePosition::World, render::SimpleColor::Vertex).get());
    math3d::Matrix identity;
    identity.SetIdentity();
    lines_->SetWorldMatrix(identity);
    return true;
}

void KivoDebugDrawer::End() {
    if (count_ == 0) return;
    lines_->SetPrimitiveCount(count_);
    lines_->UnlockStreamVertices(0);
    lines_->Render();
}

void KivoDebugDrawer::DrawSegment(const b2Vec2 &from, const b2Vec2 &to, const b2Color &color) {
    if (count_ >= kMostLines) return;
    auto byte = [](float share) { return uint32_t(share * 255); };
    const math3d::Color32 packed = 0xFF000000 | byte(color.r) << 16 | byte(color.g) << 8 | byte(color.b);
    lines_->SetLine(count_++, {from.x, from.y, 0}, {to.x, to.y, 0}, packed);
}

void KivoDebugDrawer::DrawPolygon(const b2Vec2 *vertices, int32 count, const b2Color &color) {
    if (count_ + count >= kMostLines) return;
    for (int i = 0; i < count; ++i) DrawSegment(vertices[i], vertices[(i + 1) % count], color);
}

void KivoDebugDrawer::DrawCircle(const b2Vec2 &centre, float radius, const b2Color &color) {
    constexpr int kSides = 16;
    b2Vec2 corners[kSides];
    for (int i = 0; i < kSides; ++i) {
        const b2Rot turn(float(i) * 2 * std::numbers::pi_v<float> / kSides); // clockwise from the top
        corners[i] = centre + radius * b2Vec2(turn.s, turn.c);
    }
    DrawPolygon(corners, kSides, color);
}

} // namespace kivo::physics2d
