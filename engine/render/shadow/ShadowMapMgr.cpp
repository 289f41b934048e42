/*
 * Keeps a list of the shadow maps, draws them, and holds what they share: the shader effects, a
 * spare depth texture and a white default map. The maps belong to the shared pointers that
 * CreateShadowMap hands out, and the list only observes them. Once casters have been added to the
 * maps, RenderShadowMaps draws and removes them, and EndViews drops those that are left.
 */
#include "engine/render/shadow/ShadowMapMgr.h"

#include "engine/common/log/LogPrint.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/render/Renderer.h"
#include "engine/render/pipeline/LightRegistry.h"
#include "engine/render/pipeline/RenderStep.h"
#include "engine/render/resource/PixelRows.h"
#include "engine/render/resource/TextureMgr.h"
#include "engine/render/shadow/DirLightShadowMap.h"
#include "engine/render/shadow/PointLightShadowMap.h"

#include <algorithm>

namespace kivo::render {

namespace {

constexpr int32_t kDynamicShadow = 1, kDeferredShadow = 0x20; // flags of a light

bool IsLitBy(SceneContext &scene, const ILightBase *light) {
    for (uint32_t set = 0; set < ISceneContext::kLightUsageCount; ++set)
        for (uint32_t i = 0; const ILightBase *own = scene.GetLightUsage(set).GetLight(i); ++i)
            if (own == light) return true;
    return false;
}

} // namespace

ShadowMapMgr &ShadowMapMgr::Instance() {
    // The manager is never destroyed, so the deleters of maps that live until exit can still use
    // it.
    static ShadowMapMgr &manager = *new ShadowMapMgr;
    return manager;
}

void ShadowMapMgr::SetEnabled(bool on) {
    // This is set first because CacheDepthTexture checks it: once it is off, maps that release
    // their textures no longer refill the cache.
    enabled_ = on;
    LightRegistry::Instance().UpdateShadowMaps();
    if (!on) DropCachedDepthTexture();
}

// --- Maps

std::shared_ptr<IShadowMap> ShadowMapMgr::CreateShadowMap(const ILightBase &light) {
    if (light.GetType() == LightType::Point)
        maps_.push_back(new PointLightShadowMap(light));
    else
        maps_.push_back(new DirLightShadowMap(light));
    LogCounts();
    // The map leaves the list before it is deleted, so maps_ holds no dangling pointer while the
    // destructor gives back the textures.
    return {maps_.back(), [this](ShadowMap *map) {
                std::erase(maps_, map);
                delete map;
            }};
}

void ShadowMapMgr::LogCounts() const {
    const auto count = [this](int32_t flag) {
        return int(std::ranges::count_if(
            maps_, [&](const ShadowMap *map) { return map->GetLight() && map->GetLight()->GetFlags() & flag; }));
    };
    common::LogPrint(0, "there are total %d shadowmap,  %d dynamic  %d defered", int(maps_.size()),
                     count(kDynamicShadow), count(kDeferredShadow));
}

void ShadowMapMgr::RenderShadowMaps(SceneContext *only) {
    if (maps_.empty()) return;
    const DeviceEvent event(u"ShadowMap");
    for (ShadowMap *map : maps_)
        if (!only || !map->GetSceneContext()->IsEmpty() || IsLitBy(*only, map->GetLight())) map->Render();
}

void ShadowMapMgr::EndViews() {
    for (ShadowMap *map : maps_)
        if (ISceneContext &casters = *map->GetSceneContext(); !casters.IsEmpty()) casters.Reset();
}

void ShadowMapMgr::MarkAllDirty() {
    // The order matters: a released map may put its depth texture into the cache, which is emptied
    // afterwards.
    for (ShadowMap *map : maps_) map->ReleaseTargets();
    DropCachedDepthTexture();
}

void ShadowMapMgr::Release() {
    MarkAllDirty();
    defaultMap_.reset();
    directional_ = {};
    point_ = {};
}

// --- Shared resources

ShadowEffect &ShadowMapMgr::GetEffect(LightType type) {
    ShadowEffect &effect = type == LightType::Point ? point_ : directional_;
    // The macros are set only when an effect is loaded, so a change of depthShadow_ or
    // exponential_ has no effect until the directional one has been emptied, as Release does.
    if (effect.values) return effect;
    IShaderMacro &macros = effect.variants.Load("shader/shadow.kfx", "TShader");
    if (type != LightType::Point) {
        macros.SetMacro("SHADOW_MAP_ENABLE_DEPTH_TEX", depthShadow_ ? "TRUE" : "FALSE");
        macros.SetMacro("SHADOW_MAP_ESM", exponential_ ? "TRUE" : "FALSE");
    }
    effect.values = effect.variants.GetParamTable()->Clone();
    return effect;
}

ITexture *ShadowMapMgr::GetDefaultShadowMap() {
    if (defaultMap_) return defaultMap_.get();
    constexpr int32_t side = 2;
    TexturePtr texture =
        Renderer::Instance().CreateTextureByFormat(side, side, image::PF_A8R8G8B8, TextureUsage::Plain);
    if (!texture || !WritePixels(*texture, std::vector<uint32_t>(side * side, 0xffffffff))) return nullptr;
    texture->SetId("default_shadow_map_2*2");
    defaultMap_ = std::move(texture);
    return defaultMap_.get();
}

void ShadowMapMgr::CacheDepthTexture(TexturePtr texture) {
    // There is a single slot. A texture that finds it taken is let go when the parameter is
    // destroyed.
    if (enabled_ && !cachedDepth_) cachedDepth_ = std::move(texture);
}

TexturePtr ShadowMapMgr::TakeCachedDepthTexture(TextureSize size) {
    return cachedDepth_ && cachedDepth_->GetSize() == size ? std::move(cachedDepth_) : nullptr;
}

TexturePtr ShadowMapMgr::FindDepthTexture(TextureSize size) const {
    // Lamps ask for a width of twice the height, such as 1024 by 512, so the square map of a sun
    // does not match. Maps without a texture report an empty size, so do not search for that.
    const auto found = std::ranges::find(maps_, size, &ShadowMap::GetSize);
    return found != maps_.end() ? Hold((*found)->GetDepthTexture()) : nullptr;
}

void ShadowMapMgr::DropCachedDepthTexture() {
    cachedDepth_.reset();
    TextureMgr::Instance().ReleaseUnusedTargets();
}

} // namespace kivo::render
