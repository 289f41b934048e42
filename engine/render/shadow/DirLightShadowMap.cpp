/*
 * Draws the casters of a directional light into a square target, in one of three modes that
 * ShadowMapMgr selects. The base class drives it: CreateTargets makes the depth texture, the
 * target and, in ESM mode, the blur. DrawCasters then fills the target and runs the blur if there
 * is one, and GetShadowTexture returns the texture that holds the depths.
 */
#include "engine/render/shadow/DirLightShadowMap.h"

#include "engine/common/log/LogPrint.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/render/postprocess/StageClasses.h"
#include "engine/render/shadow/ShadowMapMgr.h"
#include "engine/render/shadow/ShadowMapRenderStep.h"
#include "engine/render/target/RenderTargetMgr.h"

namespace kivo::render {

DirLightShadowMap::DirLightShadowMap(const ILightBase &light) : ShadowMap(light) {}

// This must happen here, because ReleaseTargets calls the virtual DropTargets, which no longer
// reaches this class once the destructor of ShadowMap runs.
DirLightShadowMap::~DirLightShadowMap() { ReleaseTargets(); }

ITexture *DirLightShadowMap::GetShadowTexture() const {
    return target_ && target_->GetTexture() ? target_->GetTexture() : depthTexture_.get();
}

bool DirLightShadowMap::CreateTargets(int32_t side) {
    const ShadowMapMgr &manager = ShadowMapMgr::Instance();
    const TextureSize size{side, side};
    // The depth texture comes first because ReleaseTargets, which cleans up after a failure, does
    // nothing without one.
    if (!CreateDepthTexture(size)) return false;
    if (manager.IsDepthShadowEnabled() && !manager.IsESMEnabled())
        target_ = Own(RenderTargetMgr::Instance().CreateShadowMapTarget("shadowmap_render_target"));
    else
        target_ = MakeTextureTarget("shadowmap", size, manager.IsESMEnabled() ? image::PF_R32f : image::PF_A8R8G8B8);
    if (!target_ || !target_->SetDepthTexture(depthTexture_.get())) {
        common::LogError("DirLightShadowMap create texture failed");
        return false;
    }
    target_->SetViewport({0, 0, side, side});
    needsClear_ = true;
    if (manager.IsESMEnabled()) CreateBlur(size);
    return true;
}

// If this fails, the shadows only have harder edges.
void DirLightShadowMap::CreateBlur(TextureSize size) {
    blurTarget_ = MakeTextureTarget("shadowmap_blur", size, image::PF_R32f);
    if (!blurTarget_) return;
    blur_ = CreateStage("Base");
    blur_->InitEsmBlur(*target_, *blurTarget_, *target_->GetTexture(), *blurTarget_->GetTexture());
    blur_->Prepare();
}

void DirLightShadowMap::DropTargets() {
    // The blur stage was given both targets and their textures, so it is destroyed before them.
    blur_.reset();
    blurTarget_.reset();
    target_.reset();
}

void DirLightShadowMap::DrawCasters(const SceneContext &casters) {
    ShadowEffect &effect = ShadowMapMgr::Instance().GetEffect(LightType::Directional);
    ShadowMapRenderStep step(*target_, needsClear_);
    step.BeginTarget();
    if (step.Render(casters, effect.variants, *effect.values)) PostProcess();
}

void DirLightShadowMap::PostProcess() {
    if (blur_) blur_->RunCommands();
}

} // namespace kivo::render
