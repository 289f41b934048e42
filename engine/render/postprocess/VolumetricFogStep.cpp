#include "engine/render/postprocess/VolumetricFogStep.h"

#include "engine/common/Truncate.h"
#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/render/D3DDevice.h"
#include "engine/render/FrameCounters.h"
#include "engine/render/Renderer.h"
#include "engine/render/effect/IShaderMacro.h"
#include "engine/render/pipeline/RenderContext.h"
#include "engine/render/pipeline/RenderMethodEffect.h"
#include "engine/render/pipeline/RenderStep.h"
#include "engine/render/pipeline/SceneContext.h"
#include "engine/render/target/RenderCommand.h"
#include "engine/render/target/RenderTargetMgr.h"

namespace kivo::render {

namespace {

constexpr uint32_t kNoFog = 0xff000000;

ITechnique *FindTechnique(const RenderContext &volume) {
    ITechnique *technique = volume.GetMaterial() ? volume.GetTechnique() : nullptr;
    return technique && !technique->IsNull() && technique->GetKind() == ITechnique::kEffectKind ? technique : nullptr;
}

} // namespace

VolumetricFogStep &VolumetricFogStep::Instance() {
    static VolumetricFogStep &step = *new VolumetricFogStep;
    return step;
}

bool VolumetricFogStep::Enable(float scale) {
    if (enabled_) return true;
    scale_ = std::min(scale, 1.f);
    enabled_ = true;
    return D3DDevice::Instance().IsLost() || CreateBuffers();
}

void VolumetricFogStep::Disable() {
    ReleaseBuffers();
    backsideTechniques_.clear();
    enabled_ = false;
}

bool VolumetricFogStep::CreateBuffers() {
    if (!enabled_ || backTarget_) return true;
    const DeviceMode &mode = D3DDevice::Instance().GetMode();
    const TextureSize size{common::Truncate<int32_t>(float(mode.width) * scale_),
                           common::Truncate<int32_t>(float(mode.height) * scale_)};
    // The targets keep references to all three textures.
    const TexturePtr back = MakeTargetTexture("VolumetricFogBack", size, image::PF_D24S8);
    const TexturePtr front = MakeTargetTexture("VolumetricFogFront", size, image::PF_D24S8);
    if (back && front) backTarget_ = MakeTextureTarget("VolumetricFog", size);
    if (backTarget_)
        frontTarget_ = Own(RenderTargetMgr::Instance().CreateTextureTarget("VolumetricFog", backTarget_->GetTexture()));
    if (!frontTarget_ || !frontTarget_->SetDepthTexture(front.get()) || !backTarget_->SetDepthTexture(back.get())) {
        common::LogError("Failed to create depth stencil buffer for volumetric fog");
        Disable();
        return false;
    }
    g_frameParams.volumeFogColor = backTarget_->GetTexture();
    g_frameParams.volumeFogFront = front.get();
    g_frameParams.volumeFogBack = back.get();
    return true;
}

void VolumetricFogStep::ReleaseBuffers() {
    g_frameParams.volumeFogColor = g_frameParams.volumeFogFront = g_frameParams.volumeFogBack = nullptr;
    frontTarget_.reset();
    backTarget_.reset();
    volumeCount_ = 0;
}

// Looks up the technique, not its effect, because a technique also determines the macros.
ITechnique *VolumetricFogStep::GetBacksideTechnique(ITechnique &front) {
    for (const Backside &known : backsideTechniques_)
        if (known.front.get() == &front) return known.back.get();
    const ShaderMacroPtr macros = front.GetMacroSet() ? front.GetMacroSet()->Clone() : nullptr;
    TechniquePtr back = Renderer::Instance().CreateTechniqueByFile(front.GetEffectPath(), "BacksideTech", macros.get());
    if (back && back->IsNull()) back.reset();
    return backsideTechniques_.emplace_back(Hold(&front), std::move(back)).back.get();
}

int32_t VolumetricFogStep::GetVolumeCount() const { return countedFrame_ == g_frameNumber ? volumeCount_ : 0; }

// A view without volumes keeps those of an earlier view in the same frame, because both share a picture. A view in a
// part of the window does not share its picture.
void VolumetricFogStep::Render(const StepView &view) {
    const std::span<RenderContext *const> volumes = view.scene.GetCollectedContexts();
    const bool isPart = view.commands && view.commands->GetPart();
    if (!backTarget_ || (volumes.empty() && !isPart)) return;
    volumeCount_ = int32_t(volumes.size());
    countedFrame_ = g_frameNumber;
    if (volumes.empty() || !frontTarget_->Apply()) return;
    RenderMethodEffect &method = RenderMethodEffect::Instance();

    drawing_ = true;
    D3DDevice::Instance().Clear(kNoFog, device::ClearDepth, 1);
    for (const RenderContext *volume : volumes)
        if (FindTechnique(*volume)) volume->Commit();
    drawing_ = false;

    if (!backTarget_->Apply()) return;
    RestoreColorMask();
    D3DDevice::Instance().Clear(kNoFog, device::ClearColor | device::ClearDepth, 1);
    for (const RenderContext *volume : volumes) {
        ITechnique *front = FindTechnique(*volume);
        ITechnique *back = front ? GetBacksideTechnique(*front) : nullptr;
        if (!back) continue;
        SetOpaqueStates();
        method.SetTechnique(back);
        method.ApplyParamTable(*volume->GetMaterial()->GetParamTable());
        method.DrawGeometry(volume->GetGeometry(), volume->GetTransform());
    }
    method.EndDraw();
}

} // namespace kivo::render
