/*
 * Applies blending, opacity, shadow, fog and color settings to a model. The setters for blending
 * and alpha reach the materials of the group through ChangeMaterials, while the matching getters
 * read only the material of submesh 0 and return no value if there is none. Shadows work through a
 * node flag and shader macros instead.
 */
#include "engine/render/IRenderer.h"
#include "engine/world/model/ModelExtras.h"
#include "engine/world/model/ModelLod.h"

namespace kivo::world {

using render::IMaterial;

render::IMaterial *Model::GetSubMaterial(uint32_t submesh) const {
    const RenderOrder *record = renderer_.GetRenderRecord(submesh);
    return record ? record->material.get() : nullptr;
}

template <class Change>
void Model::ChangeMaterials(Change change) {
    // The walk ends at the first index without a material, and runs inside a single call of the
    // group's Change.
    render::IMaterialGroup &group = GetMaterialGroup();
    group.Change([&] {
        for (int32_t i = 0; IMaterial *material = group.GetMaterial(i); ++i) change(*material);
    });
}

void Model::SetBlendMode(int mode) {
    ChangeMaterials([&](IMaterial &material) { material.SetTransparentMode(render::TransparentMode(mode)); });
}

std::optional<int> Model::GetBlendMode() const {
    const IMaterial *material = GetSubMaterial(0);
    return material ? std::optional(int(material->GetTransparentMode())) : std::nullopt;
}

void Model::SetAlpha(int alpha) {
    // Clamps before the cast, which would wrap otherwise: 300 would become 44, and -1 would become
    // 255.
    ChangeMaterials([&](IMaterial &material) { material.SetAlpha(uint8_t(std::clamp(alpha, 0, kFullAlpha))); });
}

std::optional<int> Model::GetAlpha() const {
    const IMaterial *material = GetSubMaterial(0);
    if (!material) return {};
    uint8_t alpha;
    material->GetAlpha(alpha);
    return alpha;
}

void Model::SetRTModel(bool writesAlpha) {
    // Stores the new value and compares the old one, so an unchanged setting does not touch the
    // materials.
    if (std::exchange(writesAlpha_, writesAlpha) != writesAlpha)
        ChangeMaterials([&](IMaterial &material) { material.SetBlendOption(writesAlpha); });
}

void Model::SetReceiveShadow(bool receives) {
    SetNodeFlag(NodeFlag::kReceivesShadow, receives);
    const render::IRenderer &renderer = *common::g_interfaces.renderer;
    // If this is false, all three macros are FALSE, whatever the renderer's depth and ESM settings
    // are.
    const bool readsMap = receives && renderer.IsShadowMapEnabled();
    SetMacro("SHADOW_MAP_ENABLE", readsMap ? "TRUE" : "FALSE");
    SetMacro("SHADOW_MAP_ENABLE_DEPTH_TEX", readsMap && renderer.IsDepthShadowEnabled() ? "TRUE" : "FALSE");
    SetMacro("SHADOW_MAP_ESM", readsMap && renderer.IsESMEnabled() ? "TRUE" : "FALSE");
    if (lod_) lod_->SyncCoarseVisibility();
}

void Model::SetFogEnable(bool enable) {
    hasFog_ = enable;
    SetNodeFlag(NodeFlag::kFog, enable);
}

void Model::EnableRendererColor(bool enable) {
    hasRendererColor_ = enable;
    renderer_.InvalidateStates();
}

void Model::SetRendererColor(math3d::Color32 color) { GetExtras().rendererColor = color; }

void Model::SetRendererOption(bool option) { GetExtras().rendererOption = option; }

} // namespace kivo::world
