#pragma once

#include "engine/render/shadow/IShadowMap.h"

#include <memory>

namespace kivo::render {

class ILightBase;

// Keeps the settings of shadow maps. It makes no maps yet: a light whose shadow is on throws none.
class ShadowMapMgr {
public:
    static ShadowMapMgr &Instance();

    void Enable(bool on) { enabled_ = on; }
    bool IsEnabled() const { return enabled_; }
    // Depth textures in place of depths packed into colours; and exponential maps, whose edges are soft.
    void EnableDepthShadow(bool on) { depthShadow_ = on; }
    bool IsDepthShadowEnabled() const { return depthShadow_; }
    void EnableESM(bool on) { exponential_ = on; }
    bool IsESMEnabled() const { return exponential_; }

    // For a directional or a point light.
    std::shared_ptr<IShadowMap> CreateShadowMap(ILightBase &) { return nullptr; }
    // Stands in for a missing map: nothing lies in its shadow.
    ITexture *GetDefaultTexture() const;

    void RenderShadowMaps() {}
    void OnDeviceLost() {}
    void Release() {}

private:
    bool enabled_ = false;
    bool depthShadow_ = false;
    bool exponential_ = false;
};

} // namespace kivo::render
