/*
 * Draws one or two blended images as a quad that fills the window, behind the scene's contents.
 * Set loads the textures and creates the quad on first use, and Render refits it when the window
 * size has changed. The quad is kept until the destructor gives it back to the renderer.
 */
#include "engine/world/scene/SceneBackground.h"

#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/render/IRenderer.h"
#include "engine/render/effect/IStatesCache.h"
#include "engine/render/effect/ITechnique.h"
#include "engine/render/geometry/IPrimitives.h"
#include "engine/render/pipeline/IRenderContext.h"

namespace kivo::world {

using common::g_interfaces;

SceneBackground::~SceneBackground() {
    if (quad_) g_interfaces.renderer->ReleasePrimitives(quad_);
}

bool SceneBackground::Image::Load(const char *newPath) {
    if (path == (newPath ? newPath : "")) return true;
    path = newPath ? newPath : "";
    texture = path.empty() ? nullptr : g_interfaces.renderer->CreateTexture(path.c_str());
    if (texture || path.empty()) return true;
    common::LogError("Can't load texture %s", path.c_str());
    return false;
}

bool SceneBackground::Set(const char *first, const char *second, float mix) {
    if (!images_[0].Load(first) || !images_[1].Load(second)) return false;
    if (!quad_ && !CreateQuad()) {
        common::LogError("Can't create bg primitives!");
        return false;
    }
    // The blend factor travels in the alpha of the color, limited to 0 to 1: 1.7 becomes 1, and
    // -0.5 or NaN becomes 0.
    quad_->SetColor(math3d::Color{1, 1, 1, mix > 0 ? std::min(mix, 1.f) : 0}.ToARGB32());
    quad_->SetTexture(0, images_[0].texture.get());
    // Without a second image, the first one fills both stages, so blending them shows it
    // unchanged.
    quad_->SetTexture(1, images_[images_[1].texture ? 1 : 0].texture.get());
    return true;
}

bool SceneBackground::CreateQuad() {
    using namespace render;
    IRenderer &renderer = *g_interfaces.renderer;
    IPrimitives *quad =
        renderer.CreatePrimitives(PrimitiveKind::TriangleStrip, MaskPosition | MaskColor | MaskTexCoord);
    // If Create fails, quad_ stays null, and the next Set tries again.
    if (quad && !quad->Create(2, 4)) renderer.ReleasePrimitives(std::exchange(quad, nullptr));
    if (!(quad_ = quad)) return false;
    quad->SetTechnique(renderer.GetSimpleTechnique(SimplePosition::Screen, SimpleColor::TextureBlend).get());
    quad->SetDepthState({.test = false, .write = false});
    quad->SetRasterState({.cullMode = fx::CullNone});
    return true;
}

void SceneBackground::FitQuad() {
    render::TextureSize window;
    g_interfaces.renderer->GetBackBufferSize(window.width, window.height);
    // The vertices are rewritten only when the size differs from the last one.
    if (std::exchange(window_, window) == window) return;
    // Strip order: right top, right bottom, left top, left bottom.
    constexpr math3d::Vector2 kCorners[] = {{1, 0}, {1, 1}, {0, 0}, {0, 1}};
    // With the offset, a window 1920 wide spans x from -0.5 to 1919.5, which puts texel centers on
    // pixel centers.
    const float shift = device::KivoDevice::Current()->GetCaps().halfPixelOffset ? 0.5f : 0;
    for (int32_t index = 0; const auto [u, v] : kCorners)
        quad_->SetVertexPCT(index++, {u * float(window.width) - shift, v * float(window.height) - shift, 1}, u, v,
                            0xFFFFFFFF);
    quad_->UnlockStreamVertices(0);
}

void SceneBackground::Render() {
    if (!isVisible || !quad_ || !images_[0].texture) return;
    FitQuad();
    // In front of the sky, and behind everything else.
    quad_->GetRenderContext()->SetSortLayer(render::layer::Background + 1);
    quad_->Render();
}

} // namespace kivo::world
