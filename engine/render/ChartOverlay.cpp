/*
 * Paints the charts into a picture of the window's size and draws it over the whole window. Draw
 * counts its calls, and the first of every eight runs Paint, which has the chart manager fill a
 * new canvas and passes the result to the effect as a texture. The other calls draw the last
 * picture again. Nothing is drawn while the canvas stays empty or the effect is unavailable.
 */
#include "engine/render/ChartOverlay.h"

#include "engine/common/log/LogPrint.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/device/KivoDevice.h"
#include "engine/fx/Effect.h"
#include "engine/fx/EffectCompiler.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/Surface.h"
#include "engine/render/ChartCanvas.h"
#include "engine/render/material/IncludeReader.h"
#include "engine/rm/KVResource.h"
#include "engine/rm/ResourceManager.h"
#include "engine/utils/IUtils.h"
#include "engine/utils/profiling/ICharts.h"

namespace kivo::render {

static constexpr char kEffectPath[] = "overlay\\overlay.kfx";
static constexpr int kPaintInterval = 8; // frames

// Over the whole window.
static std::shared_ptr<device::DrawVerticeParam> MakeQuad(device::KivoDevice &device) {
    struct Vertex {
        float position[3]; // from -1 to 1
        float uv[2];       // from the upper left
    };
    // The order is upper left, lower left, upper right, lower right; the two triangles share the
    // middle two corners. Position y points up but v points down, so y = 1 goes with v = 0.
    constexpr Vertex strip[] = {{{-1, 1, 0}, {0, 0}}, {{-1, -1, 0}, {0, 1}}, {{1, 1, 0}, {1, 0}}, {{1, -1, 0}, {1, 1}}};
    // Vertex has to match this layout, since both the format and the buffer slots are built from
    // it.
    const device::SharedAssignment layout = device::GetPosTexStreamAssignment();
    auto quad = std::make_shared<device::DrawVerticeParam>();
    quad->format = device.CreateVertexFormat(*layout);
    quad->slots = std::make_shared<device::BufferSlots>(*layout);
    quad->slots->SetBuffer(0,
                           rm::ResourceManager::Instance().CreateResource(rm::VertexBufferDesc{sizeof strip, strip}));
    quad->primitiveType = device::PrimitiveType::TriangleStrip;
    quad->primitiveCount = 2;
    return quad;
}

bool ChartOverlay::Load() {
    // Loading is tried only once. A failure is remembered as a null effect_, so the warning does
    // not return with every paint.
    if (std::exchange(isLoaded_, true)) return effect_ != nullptr;
    std::string source;
    if (!GetIncludeReader()->Open(kEffectPath, source)) {
        common::LogWarning("Charts need the engine's own resources: %s", kEffectPath);
        return false;
    }
    fx::EffectCompiler compiler(*device_.GetDefineMap());
    compiler.SetPath(kEffectPath);
    compiler.SetOpener(GetIncludeReader());
    effect_ = compiler.Compile(source.c_str(), source.size(), &device_, GetVertexSemanticNames());
    quad_ = MakeQuad(device_);
    return effect_ != nullptr;
}

void ChartOverlay::Paint() {
    const auto &window = device_.GetPrimarySwapChain();
    // Takes the current size of the window, so a change of size is followed at the next paint.
    ChartCanvas canvas(window->GetWidth(), window->GetHeight());
    common::g_interfaces.utils->GetChartMgr()->DrawAll(canvas);
    // The canvas is tested first, so the effect is not loaded before a chart has painted
    // something.
    isShown_ = canvas.GetSurface() && Load();
    if (!isShown_) return;
    // The surface is shared, so it outlives the canvas for as long as the texture description
    // needs it.
    const std::shared_ptr<image::Mipmap> level = canvas.GetSurface();
    const rm::TextureDesc texture{.levels = image::Pyramid::Create(level, false)};
    effect_->SetParamData(effect_->FindParam("charts"), rm::ResourceManager::Instance().CreateResource(texture));
}

void ChartOverlay::Draw() {
    // Paint uses both pointers unchecked, so this test must come first.
    if (!common::g_interfaces.utils || !common::g_interfaces.utils->GetChartMgr()) return;
    if (frame_++ % kPaintInterval == 0) Paint();
    // Past this line effect_ and quad_ are set, because isShown_ is true only after Load has
    // succeeded.
    if (!isShown_) return;
    device_.ResetStates(); // its effect counts on the defaults
    if (effect_->ApplyPass(1, 1, &device_)) device_.Draw(quad_);
}

} // namespace kivo::render
