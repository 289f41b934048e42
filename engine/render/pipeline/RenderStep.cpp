/*
 * Draws the layers of a scene context into a target that is already bound. A step makes the view's
 * scene active for RenderMethodEffect, runs the view's commands, and then hands ranges of layers
 * to RenderStages, which commits their items inside one batch. The free functions at the end
 * change the device directly instead of going through a draw.
 */
#include "engine/render/pipeline/RenderStep.h"

#include "engine/device/KivoDevice.h"
#include "engine/render/D3DDevice.h"
#include "engine/render/effect/StatesCache.h"
#include "engine/render/pipeline/RenderContext.h"
#include "engine/render/pipeline/RenderMethodEffect.h"
#include "engine/render/pipeline/SceneContext.h"
#include "engine/render/target/RenderCommand.h"
#include "engine/render/target/RenderTargetMgr.h"

#include <tuple>

namespace kivo::render {

namespace {

void Clear(uint32_t flags) { D3DDevice::Instance().Clear(0, flags, 1); }

} // namespace

bool StepView::IsBackBuffer() const { return target.GetId() == kBackBuffer; }

bool StepView::IsPart(const RenderCommand *commands) {
    if (!commands || !commands->GetPart()) return false;
    const Viewport part = *commands->GetPart();
    const Viewport all = RenderTargetMgr::Instance().GetRenderTarget(kBackBuffer)->GetArea();
    // Compares position and size only: with a window of 1280 by 720, a part of 640 by 720 at the
    // same corner differs in width and counts.
    return std::tie(part.x, part.y, part.width, part.height) != std::tie(all.x, all.y, all.width, all.height);
}

void RenderStep::Render(const StepView &view) const {
    const RenderMethodEffect::SceneScope active(&view.scene);
    if (view.commands) view.commands->Execute();
    view.scene.SortStages();
    RenderStages(view.scene, layer::Background - 8, layer::LateTransparent + 7);
    // Depth from the layers below would hide the top-most ones, so it is cleared between the two
    // ranges, but only if one of those 16 layers has items.
    if (view.scene.HasStage(layer::TopMost)) Clear(device::ClearDepth);
    RenderStages(view.scene, layer::TopMost - 8, layer::Scene2D + 7);
}

void RenderStep::RenderStages(const SceneContext &scene, uint8_t first, uint8_t last) const {
    // One batch spans the whole range, so states carry over from one layer to the next.
    const RenderMethodEffect::Batch batch;
    // The counter is an int because a uint8_t would wrap from 255 to 0 and the loop would not end
    // if `last` were 255.
    for (int layer = first; layer <= last; ++layer)
        ForEachDrawItem(scene.GetStage(uint8_t(layer)), [this](const DrawItem &item) { RenderItem(item); });
}

void RenderStep::RenderItem(const DrawItem &item) const { item.context->Commit(item.instances); }

void UIRenderStep::Render(const StepView &view) const {
    const RenderMethodEffect::SceneScope active(&view.scene);
    const DeviceEvent event(u"GUI");
    if (view.commands)
        view.commands->Execute();
    else
        Clear(device::ClearDepth | device::ClearStencil);
    RenderStages(view.scene, layer::Gui - 8, layer::TopGui + 7);
}

void GlowMaskStep::Render(const StepView &) const { Clear(device::ClearColor); }

void RestoreColorMask() { device::KivoDevice::Current()->ApplyRenderState(fx::RS_ColorWriteMask, fx::ColorMaskAll); }

// Sets the blocks on the device without telling RenderMethodEffect, so it must not run inside a
// batch, which relies on the states of its last draw.
void SetOpaqueStates() {
    const StatesCache &states = StatesCache::Instance();
    device::KivoDevice &device = *device::KivoDevice::Current();
    device.SetStateBlock(states.GetDepthPreset(DepthPreset::TestAndWrite).get());
    device.SetStateBlock(states.GetStencilPreset().get());
    device.SetStateBlock(states.GetBlendPreset(BlendPreset::Off).get());
}

DeviceEvent::DeviceEvent(const char16_t *name) { device::KivoDevice::Current()->BeginEvent(name); }

DeviceEvent::~DeviceEvent() { device::KivoDevice::Current()->EndEvent(); }

} // namespace kivo::render
