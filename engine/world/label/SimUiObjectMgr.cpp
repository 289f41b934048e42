#include "engine/world/label/SimUiObjectMgr.h"

#include "engine/render/IRenderer.h"
#include "engine/render/pipeline/IRenderContext.h"
#include "engine/world/label/ViewArea.h"

namespace kivo::world {

bool SimUiObjectMgr::AddObject(ISpaceObject *object) {
    if (!SimpleMgr::AddObject(object)) return false;
    auto &panel = static_cast<SimUiObject &>(*object);
    panel.manager_ = this;
    panel.rank_.serial = ++lastSerial_;
    panels_.emplace(panel.rank_, &panel);
    return true;
}

bool SimUiObjectMgr::RemoveObject(ISpaceObject *object) {
    if (!SimpleMgr::RemoveObject(object)) return false;
    auto &panel = static_cast<SimUiObject &>(*object);
    panel.manager_ = nullptr;
    panels_.erase(panel.rank_);
    return true;
}

void SimUiObjectMgr::Rerank(SimUiObject &panel, int32_t depth) {
    auto entry = panels_.extract(panel.rank_);
    entry.key() = panel.rank_ = {depth, ++lastSerial_};
    panels_.insert(std::move(entry));
}

void SimUiObjectMgr::Render(const render::Viewport *viewport) {
    const uint8_t layer = hasPostProcess_ ? render::layer::Transparent : render::layer::TopMost;
    batch_.Begin(layer);
    if (panels_.empty()) return batch_.End();
    render::IRenderer &renderer = *common::g_interfaces.renderer;
    const std::optional<render::Viewport> area = FindViewArea(viewport);
    if (!area) return common::LogError("fail to get viewport size when render simui");
    const bool isScreen = !viewport && renderer.GetCurrentStepTarget() == renderer.GetRenderTarget(render::kBackBuffer);

    renderer.PushTextLayer(layer + 1);
    for (const auto &[rank, panel] : panels_)
        if (panel->IsVisible()) panel->Draw(batch_, *area, isScreen);
    batch_.End();
    renderer.PopTextLayer();
}

} // namespace kivo::world
