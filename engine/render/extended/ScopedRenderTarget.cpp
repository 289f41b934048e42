#include "engine/render/extended/ScopedRenderTarget.h"

#include "engine/device/KivoDevice.h"
#include "engine/render/D3DDevice.h"
#include "engine/render/Renderer.h"
#include "engine/render/pipeline/EngineParams.h"
#include "engine/render/pipeline/RenderStep.h"
#include "engine/render/postprocess/PostProcessPipeline.h"
#include "engine/render/target/RenderTargetMgr.h"

namespace kivo::render {

static bool Bind(RenderTarget &target, const Viewport &counted) {
    if (!target.Apply()) return false;
    device::KivoDevice::Current()->SetViewport(target.ToPhysicalPixels(counted));
    return true;
}

PipelineTargetDesc *ScopedRenderTarget::FindInUse(std::string_view name) {
    PipelineTargetDesc *found = PostProcessPipeline::Instance().FindTarget(name);
    return found && found->useCount ? found : nullptr;
}

ScopedRenderTarget::ScopedRenderTarget()
    : view_(RenderTargetMgr::Instance().GetCurrent()), viewport_(GetLogicalViewport()) {}

ScopedRenderTarget::~ScopedRenderTarget() {
    if (RenderTarget *side = RenderTargetMgr::Instance().GetCurrent(); side && side != view_) side->Resolve();
    if (view_) Bind(*view_, viewport_);
}

bool ScopedRenderTarget::BindMask(PipelineTargetDesc &mask, bool sceneDepth) const {
    PostProcessPipeline &pipeline = PostProcessPipeline::Instance();
    RenderTarget *smooth = sceneDepth ? pipeline.GetSmoothMask(mask, view_) : nullptr;
    RenderTarget &target = smooth ? *smooth : *mask.target;
    ITexture *depth = sceneDepth && !smooth ? pipeline.GetSceneDepthTexture() : nullptr;
    if (depth && depth->GetSize() == target.GetSize()) {
        Renderer::Instance().Redirect(true);
        target.SetDepthTexture(depth);
    }
    if (!target.Apply()) return false;
    RestoreColorMask();
    D3DDevice::Instance().Clear(0, device::ClearColor, 1);
    return Bind(target, viewport_);
}

} // namespace kivo::render
