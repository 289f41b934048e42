#pragma once

#include "engine/render/extended/EffectVariants.h"
#include "engine/render/pipeline/ILightBase.h"
#include "engine/render/shadow/IShadowMap.h"

#include <vector>

namespace kivo::render {

class SceneContext;
class ShadowMap;

// The effect shader/shadow.kfx for one kind of shadow map, and its parameters for drawing casters.
struct ShadowEffect {
    EffectVariants variants;
    ParamTablePtr values;
};

// Creates the shadow maps of the lights, and draws them before the views. Main thread only, like lights and scene
// contexts.
class ShadowMapMgr {
public:
    static ShadowMapMgr &Instance();

    // Creates maps for the lights that cast shadows, or removes all maps.
    void SetEnabled(bool on);
    bool IsEnabled() const { return enabled_; }
    // For directional lights. Depth shadows use depth textures instead of depths packed into colors. Exponential shadow
    // maps (ESM) have soft edges, and require depth shadows. Set both before the first map is created.
    void EnableDepthShadow(bool on) { depthShadow_ = on; }
    bool IsDepthShadowEnabled() const { return depthShadow_; }
    void EnableESM(bool on) { exponential_ = on; }
    bool IsESMEnabled() const { return exponential_; }

    // `light` must be a point light or a directional light.
    std::shared_ptr<IShadowMap> CreateShadowMap(const ILightBase &light);
    // Used in place of a missing map. Nothing is in its shadow.
    ITexture *GetDefaultShadowMap();

    // With a scene, draws only the maps of its lights and the maps that have casters.
    void RenderShadowMaps(SceneContext *only = nullptr);
    // Removes the casters that have not been drawn.
    void EndViews();
    // Call when the device is lost. Releases the textures of all maps, which are created again when needed.
    void MarkAllDirty();
    void Release();

    // --- Called by the maps

    ShadowEffect &GetEffect(LightType type);
    // Keeps one texture for the next map of the same size, while shadow maps are enabled.
    void CacheDepthTexture(TexturePtr texture);
    // Null if the spare texture has another size or there is none.
    TexturePtr TakeCachedDepthTexture(TextureSize size);
    // Returns the depth texture of any map of this size, or null.
    TexturePtr FindDepthTexture(TextureSize size) const;

private:
    ShadowMapMgr() = default;

    void LogCounts() const;
    void DropCachedDepthTexture();

    std::vector<ShadowMap *> maps_; // all existing maps, oldest first
    ShadowEffect directional_, point_;
    TexturePtr defaultMap_, cachedDepth_;
    bool enabled_ = false;
    bool depthShadow_ = false;
    bool exponential_ = false;
};

} // namespace kivo::render
