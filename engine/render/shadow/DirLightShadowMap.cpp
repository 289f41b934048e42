#include "engine/render/shadow/DirLightShadowMap.h"

#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/render/D3DDevice.h"
#include "engine/render/extended/EffectVariants.h"
#include "engine/render/pipeline/RenderContext.h"
#include "engine/render/pipeline/RenderMethodEffect.h"
#include "engine/render/pipeline/RenderStep.h"

namespace kivo::render {

namespace {

constexpr uint32_t kFarthest = 0xffffffff;
constexpr float kFaintestCaster = 0.1f;

int32_t ShadowQualityToSize(int32_t quality) { return quality < 0 || quality > 3 ? 0 : quality < 2 ? 512 : 1024; }

} // namespace

void DirLightShadowMap::Init() {
    if (const int32_t size = ShadowQualityToSize(light_.GetShadowQuality()))
        target_ = MakeTextureTarget("DirLightShadowMap", {size, size}, image::PF_A8R8G8B8, image::PF_D24S8);
    failed_ = !target_;
    needsClear_ = true;
    if (failed_) common::LogError("DirLightShadowMap create texture failed");
}

void DirLightShadowMap::ReleaseTargets() {
    target_.reset();
    failed_ = false;
}

void DirLightShadowMap::Render(EffectVariants &effect) {
    const bool hasCasters = !casters_.IsEmpty();
    if (hasCasters && !target_ && !failed_) Init();
    if (target_ && (hasCasters || needsClear_) && target_->Apply()) {
        RestoreColorMask();
        D3DDevice::Instance().Clear(kFarthest, device::ClearColor | device::ClearDepth, 1);
        needsClear_ = hasCasters;
        DrawCasters(effect);
    }
    casters_.Reset();
    casters_.SetCamera(&camera_);
}

void DirLightShadowMap::DrawCasters(EffectVariants &effect) {
    const RenderMethodEffect::SceneScope active(&casters_);
    SetOpaqueStates();
    for (int32_t layer = 0; layer <= UINT8_MAX; ++layer)
        for (const DrawItem &item : casters_.GetStage(uint8_t(layer))) {
            const RenderContext &caster = *item.context;
            // Instances do not stand where their context's matrix says.
            if (item.instances || caster.HasInstances()) continue;
            if (caster.GetGeometry().GetAlphaReference() > kFaintestCaster)
                effect.Draw(caster.GetGeometry(), caster.GetTransform());
        }
    RenderMethodEffect::Instance().EndDraw();
}

} // namespace kivo::render
