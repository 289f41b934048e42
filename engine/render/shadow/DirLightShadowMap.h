#pragma once

#include "engine/render/pipeline/CameraBase.h"
#include "engine/render/pipeline/SceneContext.h"
#include "engine/render/shadow/IShadowMap.h"
#include "engine/render/target/OwnedTarget.h"

namespace kivo::render {

class EffectVariants;

// A directional light's depths, packed into colours. Its target is made when it first has casters.
class DirLightShadowMap final : public IShadowMap {
public:
    // The light owns the map.
    explicit DirLightShadowMap(const ILightBase &light) : light_(light) { casters_.SetCamera(&camera_); }

    ITexture *GetTexture() const override { return target_ ? target_->GetTexture() : nullptr; }
    ISceneContext *GetSceneContext() override { return &casters_; }
    void OnQualityChanged() override { ReleaseTargets(); }

    const ILightBase &GetLight() const { return light_; }
    // Draws the frame's casters and forgets them.
    void Render(EffectVariants &effect);
    void ReleaseTargets();

private:
    void Init();
    void DrawCasters(EffectVariants &effect);

    const ILightBase &light_;
    CameraBase camera_;
    SceneContext casters_;
    OwnedTarget target_;
    bool failed_ = false;    // it is not tried again, nor logged, until the quality changes
    bool needsClear_ = true; // a map without casters costs nothing from its second frame on
};

} // namespace kivo::render
