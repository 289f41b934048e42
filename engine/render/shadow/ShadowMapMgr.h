#pragma once

#include "engine/render/extended/EffectVariants.h"
#include "engine/render/pipeline/ILightBase.h"
#include "engine/render/shadow/IShadowMap.h"

#include <vector>

namespace kivo::render {

class SceneContext;
class ShadowMap;

// shader/shadow.kfx for one kind of map, and the values that casters are drawn with.
struct ShadowEffect {
    EffectVariants variants;
    ParamTablePtr values;
};

// Makes the lights' shadow maps and draws them before the views. Main thread, as lights and scene contexts are.
class ShadowMapMgr {
public:
    static ShadowMapMgr &Instance();

    // Gives maps to the lights that want them, or takes them all.
    void SetEnabled(bool on);
    bool IsEnabled() const { return enabled_; }
    // Depth textures in place of depths packed into colours; and under that, exponential maps, whose edges are soft.
    // For directional lights; both are set before the first map is made.
    void EnableDepthShadow(bool on) { depthShadow_ = on; }
    bool IsDepthShadowEnabled() const { return depthShadow_; }
    void EnableESM(bool on) { exponential_ = on; }
    bool IsESMEnabled() const { return exponential_; }

    // For a point light or a directional one.
    std::shared_ptr<IShadowMap> CreateShadowMap(const ILightBase &light);
    // Stands in for a missing map: nothing lies in its shadow.
    ITexture *GetDefaultShadowMap();

    // With a scene, only the maps of its lights and those that have casters.
    void RenderShadowMaps(SceneContext *only = nullptr);
    // Forgets the casters that nobody has drawn.
    void EndViews();
    // The device is lost: each map begins anew.
    void MarkAllDirty();
    void Release();

    // --- For the maps

    ShadowEffect &GetEffect(LightType type);
    // One is kept for the next map of its size, while maps are enabled.
    void CacheDepthTexture(TexturePtr texture);
    // Null unless it fits.
    TexturePtr TakeCachedDepthTexture(TextureSize size);

private:
    ShadowMapMgr() = default;

    void LogCounts() const;
    void DropCachedDepthTexture();

    std::vector<ShadowMap *> maps_; // that live, the oldest first
    ShadowEffect directional_, point_;
    TexturePtr defaultMap_, cachedDepth_;
    bool enabled_ = false;
    bool depthShadow_ = false;
    bool exponential_ = false;
};

} // namespace kivo::render
