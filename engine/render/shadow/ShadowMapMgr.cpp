#include "engine/render/shadow/ShadowMapMgr.h"

#include "engine/common/log/LogPrint.h"
#include "engine/render/extended/EffectVariants.h"
#include "engine/render/pipeline/RenderStep.h"
#include "engine/render/resource/TextureMgr.h"
#include "engine/render/shadow/DirLightShadowMap.h"

#include <algorithm>

namespace kivo::render {

ShadowMapMgr &ShadowMapMgr::Instance() {
    static ShadowMapMgr &manager = *new ShadowMapMgr;
    return manager;
}

ShadowMapMgr::ShadowMapMgr() = default;

std::shared_ptr<IShadowMap> ShadowMapMgr::CreateShadowMap(ILightBase &light) {
    if (light.GetType() != LightType::Directional) return nullptr;
    maps_.push_back(new DirLightShadowMap(light));
    constexpr int32_t dynamicShadow = 1; // of a light's flags
    const auto isDynamic = [](const DirLightShadowMap *map) { return map->GetLight().GetFlags() & dynamicShadow; };
    if (std::ranges::count_if(maps_, isDynamic) > 1)
        common::LogWarning("there are more than 1 dynamic shadowmap in the scene, %d", int(maps_.size()));
    return {maps_.back(), [this](DirLightShadowMap *map) {
                std::erase(maps_, map);
                delete map;
            }};
}

void ShadowMapMgr::RenderShadowMaps() {
    if (maps_.empty()) return;
    if (!effect_) {
        effect_ = std::make_unique<EffectVariants>();
        effect_->Load("shader/shadow.kfx", "TShader");
    }
    const DeviceEvent event(u"ShadowMap");
    for (DirLightShadowMap *map : maps_) map->Render(*effect_);
}

void ShadowMapMgr::OnDeviceLost() {
    for (DirLightShadowMap *map : maps_) map->ReleaseTargets();
}

void ShadowMapMgr::Release() {
    effect_.reset();
    OnDeviceLost();
}

ITexture *ShadowMapMgr::GetDefaultTexture() const {
    return TextureMgr::Instance().GetDefaultTexture(0xffffffff, TextureKind::Normal);
}

} // namespace kivo::render
