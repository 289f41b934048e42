#pragma once

#include "engine/render/shadow/IShadowMap.h"

#include <memory>
#include <vector>

namespace kivo::render {

class DirLightShadowMap;
class EffectVariants;
class ILightBase;

// Makes the lights' shadow maps and draws them before the main view. Main thread.
class ShadowMapMgr {
public:
    static ShadowMapMgr &Instance();

    void Enable(bool on) { enabled_ = on; }
    bool IsEnabled() const { return enabled_; }
    // Depth textures in place of depths packed into colours; and exponential maps, whose edges are soft. Both are
    // only kept: every map packs its depths into colours.
    void EnableDepthShadow(bool on) { depthShadow_ = on; }
    bool IsDepthShadowEnabled() const { return depthShadow_; }
    void EnableESM(bool on) { exponential_ = on; }
    bool IsESMEnabled() const { return exponential_; }

    // Null for all but directional lights.
    std::shared_ptr<IShadowMap> CreateShadowMap(ILightBase &light);
    // Stands in for a missing map: nothing lies in its shadow.
    ITexture *GetDefaultTexture() const;

    void RenderShadowMaps();
    void OnDeviceLost();
    void Release();

private:
    ShadowMapMgr();

    std::vector<DirLightShadowMap *> maps_; // that live, the oldest first
    std::unique_ptr<EffectVariants> effect_;
    bool enabled_ = false;
    bool depthShadow_ = false;
    bool exponential_ = false;
};

} // namespace kivo::render
