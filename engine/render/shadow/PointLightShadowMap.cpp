#include "engine/render/shadow/PointLightShadowMap.h"

#include "engine/common/log/LogPrint.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/render/shadow/ShadowMapMgr.h"
#include "engine/render/shadow/ShadowMapRenderStep.h"
#include "engine/render/target/RenderTargetMgr.h"

#include <utility>

namespace kivo::render {

bool PointLightShadowMap::CreateTargets(int32_t side) {
    const TextureSize size{2 * side, side};
    // Lamps share a depth buffer, because each clears it before it draws. The maps of suns have other sizes.
    depthTexture_ = ShadowMapMgr::Instance().FindDepthTexture(size);
    if (!depthTexture_ && !CreateDepthTexture(size)) return false;
    const TexturePtr texture = MakeTargetTexture("shadowmap_hemispheres", size, image::PF_R32f);
    for (int32_t left = 0; Half & half : halves_) {
        if (texture) half.target = Own(RenderTargetMgr::Instance().CreateTextureTarget("shadowmap", texture.get()));
        if (!half.target || !half.target->SetDepthTexture(depthTexture_.get())) {
            common::LogError("PointLightShadowMap create texture failed");
            return false;
        }
        half.target->SetViewport({std::exchange(left, side), 0, side, side});
    }
    return true;
}

void PointLightShadowMap::DrawCasters(const SceneContext &casters) {
    ShadowEffect &effect = ShadowMapMgr::Instance().GetEffect(LightType::Point);
    const bool isDuplex = GetLight()->IsShadowDuplex(), hasCasters = !casters.IsEmpty();
    halves_[0].needsClear |= hasCasters && isDuplex; // other lamps have drawn into the same depth buffer
    halves_[1].needsClear |= hasCasters;
    ShadowMapRenderStep above(*halves_[0].target, halves_[0].needsClear);
    ShadowMapRenderStep below(*halves_[1].target, halves_[1].needsClear);
    const auto draw = [&](ShadowMapRenderStep &step, float direction) {
        effect.values->SetFloat("Direction", direction);
        step.Render(casters, effect.variants, *effect.values);
    };
    effect.values->SetFloat("FarPlane", GetLight()->GetRange());
    // Clear both halves before drawing, because on some devices a clear ignores the viewport.
    above.BeginTarget();
    below.BeginTarget();
    draw(below, -1);
    if (isDuplex) draw(above, 1);
}

} // namespace kivo::render
