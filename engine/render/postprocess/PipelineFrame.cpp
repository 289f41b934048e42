// Takes the picture of a main view through the pipeline.
#include "engine/device/KivoDevice.h"
#include "engine/render/D3DDevice.h"
#include "engine/render/Renderer.h"
#include "engine/render/pipeline/RenderMethodEffect.h"
#include "engine/render/pipeline/RenderStep.h"
#include "engine/render/pipeline/SceneContext.h"
#include "engine/render/postprocess/PipelineStage.h"
#include "engine/render/postprocess/PostProcessPipeline.h"
#include "engine/render/target/RenderCommand.h"
#include "engine/render/target/RenderTargetMgr.h"

namespace kivo::render {

namespace {

RenderTarget &BackBuffer() { return *RenderTargetMgr::Instance().GetRenderTarget(kBackBuffer); }

void Copy(PipelineStage &stage, const PipelineTargetDesc &from, const PipelineTargetDesc *to) {
    if (stage.BindStageTargets(from, to)) stage.RunCommands();
}

} // namespace

// --- The scene

bool PostProcessPipeline::BindRedirect(const math3d::Color32 *background, bool isForPart) {
    if (!IsActive() || !CanDraw()) return false;
    const PipelineTargetDesc &redirect = *FindTarget(kRedirect);
    RenderTarget &target = redirect.msaaTarget ? *redirect.msaaTarget : *redirect.target;
    if (!target.Apply()) return false;
    const math3d::Color32 color = background ? *background : BackBuffer().GetClearColor();
    target.SetClearFlags(device::ClearColor | device::ClearDepth | device::ClearStencil);
    target.ClearOnce(&color, isForPart);
    target.SetClearFlags(device::ClearColor); // a stage that draws into it must not clear the depth
    sceneTarget_ = &target;
    return true;
}

bool PostProcessPipeline::BindRedirectForced(const math3d::Color32 *background, bool isForPart) {
    if (!CanDraw() || !FindTarget(kRedirect)->target->Apply()) return false;
    sceneTarget_ = FindTarget(kRedirect)->target;
    const math3d::Color32 color = background ? *background : BackBuffer().GetClearColor();
    sceneTarget_->ClearOnce(&color, isForPart);
    return true;
}

bool PostProcessPipeline::BindPicture() {
    if (!IsActive() || !CanDraw()) return false;
    const PipelineTargetDesc &redirect = *FindTarget(kRedirect);
    return (redirect.msaaTarget ? *redirect.msaaTarget : *redirect.target).Apply();
}

bool PostProcessPipeline::ResolveRedirect() {
    const PipelineTargetDesc *redirect = sceneTarget_ ? FindTarget(kRedirect) : nullptr;
    if (!redirect || sceneTarget_ == redirect->target) return false;
    return RenderTargetMgr::Instance().CopyTarget(*sceneTarget_, *redirect->target, GetSceneDepthTexture());
}

// --- From the scene to the window

bool PostProcessPipeline::Render(const RenderStep &step, const StepView &view) {
    if (!sceneTarget_) return false;
    // If a 2D view follows the view of the world, the stages still need the world's camera.
    const bool isWorld = view.scene.GetEnvironment() || !SceneContext::Current();
    const SceneContext &mainView = isWorld ? view.scene : *SceneContext::Current();
    const RenderMethodEffect::SceneScope active(&mainView);
    const RenderCommand part = view.commands ? view.commands->WithoutClear(~0u) : RenderCommand();
    BackBuffer().SetClip(part.GetPart().value_or(Viewport())); // the rest belongs to other views
    {
        const DeviceEvent event(u"PostProcessContainer");
        Renderer::Instance().Redirect(true);
        sceneTarget_ = nullptr;
        RenderContainers(mainView, part);
    }

    const DeviceEvent event(u"PostProcess");
    const bool drawsLate = restoreSceneDepth_ && view.scene.HasStage(layer::AfterPostProcess);
    const PipelineTargetDesc *picture = RunStages(*FindTarget(kRedirect), !drawsLate);
    if (drawsLate) picture = &RenderWithSceneDepth(*picture, step, view);
    if (picture) Copy(*showStage_, *picture, nullptr);

    ClearTargetContexts(); // the next view fills them again
    BackBuffer().SetClip({});
    // Nothing has cleared the window's own depth yet, and later draws may be tested against it.
    if (BackBuffer().Apply()) D3DDevice::Instance().Clear(0, device::ClearDepth | device::ClearStencil, 1);
    BackBuffer().MarkCleared();
    isSceneDepthCopyPending_ = true;
    return drawsLate;
}

void PostProcessPipeline::CopySceneDepthToWindow() {
    if (!std::exchange(isSceneDepthCopyPending_, false)) return;
    if (!depthStage_) (depthStage_ = std::make_unique<PipelineStage>())->InitAsDepthCopy();
    if (depthStage_->IsSupported()) Copy(*depthStage_, *FindTarget(kRedirect), nullptr);
    RestoreColorMask();
}

void PostProcessPipeline::RenderContainers(const SceneContext &mainView, const RenderCommand &part) {
    for (PipelineTargetDesc &desc : targets_) {
        if (!desc.container || !desc.useCount) continue;
        // The scene's depth is not multisampled, so it does not fit a multisampled target.
        RenderTarget &target = desc.msaaTarget && !desc.shareDepth ? *desc.msaaTarget : *desc.target;
        if (!target.Apply()) continue;
        RestoreColorMask();
        target.SetClearColor(desc.target->GetClearColor());
        target.ForceClear();
        desc.container->SetCamera(mainView.GetCamera());
        RenderStep().Render({*desc.container, target, &part});
        desc.container->SetCamera(nullptr);
        RenderTargetMgr::Instance().CopyTarget(target, *desc.target);
    }
}

// Returns the target that contains the picture afterwards. Null is the back buffer, and is possible only with
// `mayFinish`.
const PipelineTargetDesc *PostProcessPipeline::RunStages(const PipelineTargetDesc &scene, bool mayFinish) {
    const PipelineTargetDesc *ping = FindTarget(kPipeTargets[0]), *pong = FindTarget(kPipeTargets[1]);
    // Stages expect a picture in the window's size, so scale it first. Not if the scene has a format of its own: the
    // copy would lose the precision of its floats.
    const bool scalesFirst = rate_ != 1 && !scene.format;
    const PipelineTargetDesc *const first = scalesFirst ? ping : &scene;

    chain_.clear();
    const PipelineTargetDesc *picture = first;
    for (PipelineStage *stage : due_) {
        if (!stage->BindStageTargets(*picture, pong)) continue;
        chain_.push_back({stage, picture});
        if (!stage->WritesOutput()) continue;
        picture = pong;
        std::swap(ping, pong);
    }
    if (chain_.empty()) return &scene;

    // The last stage can draw directly to the back buffer, unless it reads its own output: the back buffer has no
    // texture.
    if (const auto &[last, input] = chain_.back(); mayFinish && last->WritesOutput() && !last->ReadsOutput()) {
        last->BindStageTargets(*input, nullptr);
        picture = nullptr;
        if (redirectBackbuffer_) Copy(*showStage_, scene, nullptr); // for a last stage that draws over the scene
    }
    if (scalesFirst) Copy(*copyStage_, scene, first);
    for (const Link &link : chain_) link.stage->RunCommands();
    return picture;
}

const PipelineTargetDesc &PostProcessPipeline::RenderWithSceneDepth(const PipelineTargetDesc &picture,
                                                                    const RenderStep &step, const StepView &view) {
    // A depth buffer can be used only with a target of the same size.
    const bool fits = picture.target->GetSize() == GetSceneDepthTexture()->GetSize();
    const PipelineTargetDesc &canvas = fits ? picture : *FindTarget(kRedirect);
    if (!fits) Copy(*copyStage_, picture, &canvas);
    canvas.target->SetDepthTexture(GetSceneDepthTexture());
    if (canvas.target->Apply()) step.RenderAfterPostProcess(view);
    return canvas;
}

void PostProcessPipeline::ClearTargetContexts() {
    for (const PipelineTargetDesc &desc : targets_)
        if (desc.container && !desc.container->IsEmpty()) desc.container->Reset();
}

} // namespace kivo::render
