// The renderer's functions for the post-process pipeline. They do nothing if the stage or target does not exist.
#include "engine/render/RenderSwitches.h"
#include "engine/render/Renderer.h"
#include "engine/render/pipeline/SceneContext.h"
#include "engine/render/postprocess/PostProcessPipeline.h"
#include "engine/render/postprocess/StageClasses.h"
#include "engine/render/target/RenderTargetMgr.h"

namespace kivo::render {

// These functions drive the one shared post-process pipeline: they load its configuration and
// build it, switch stages by name, and add or remove targets. The resolution functions also keep
// the dynamic resolution switch in step with the render rate. Redirect works together with
// DrawQueue, which arms redirectPending_ before the steps run.
static PostProcessPipeline &Pipeline() { return PostProcessPipeline::Instance(); }

// --- The whole pipeline

bool Renderer::InitPostProcess() {
    const bool isRead = Pipeline().LoadConfig();
    // Build comes first in the condition so that it runs even if the configuration could not be
    // read. The result is true just when both succeed.
    return Pipeline().Build() && isRead;
}

// Forgets the effects of both files, because the new one may use effects that the game has already loaded elsewhere.
bool Renderer::ReloadPostProcess() {
    Pipeline().InvalidateEffects();
    const bool isRead = Pipeline().LoadConfig();
    Pipeline().InvalidateEffects();
    return Pipeline().Build() && isRead;
}

bool Renderer::EnablePostProcess(bool on) { return Pipeline().Enable(on); }

void Renderer::SetDrawPostPPStageWithSceneDepth(bool on) { Pipeline().SetRestoreSceneDepth(on); }

void Renderer::Redirect(bool force) {
    // A failed attempt leaves the flag set, so a later call tries again. A forced call that
    // succeeds clears it too, and further unforced calls do nothing until the next run of the
    // queue.
    if ((redirectPending_ || force) && Pipeline().ResolveRedirect()) redirectPending_ = false;
}

// --- The resolution

void Renderer::EnableDynamicResolution(bool on) {
    g_renderSwitches.dynamicResolution = on;
    // Switching on just sets the switch. Switching off must also stop the stage at both indices,
    // or it could stay active.
    if (on) return;
    for (int32_t index : {0, 1}) SetPostProcessActive("dynamicRT", false, index);
}

bool Renderer::IsDynamicResolutionEnabled() const { return g_renderSwitches.dynamicResolution; }

void Renderer::SetResolutionScale(float scale) { RenderTargetMgr::Instance().SetResolutionScale(scale); }

bool Renderer::SetRenderRate(float scale) {
    // A fixed rate and dynamic resolution exclude each other. Returning to exactly 1 does not
    // switch dynamic resolution back on.
    if (scale != 1) EnableDynamicResolution(false);
    return Pipeline().SetRenderRate(scale);
}

float Renderer::GetRenderRate() const { return Pipeline().GetRenderRate(); }

// --- Stages

bool Renderer::IsSupportPostProcess(std::string_view stage) const { return Pipeline().IsStageSupported(stage); }

bool Renderer::QueryPostProcess(std::string_view stage) const { return Pipeline().IsStageActive(stage); }

void Renderer::SetPostProcessActive(std::string_view stage, bool on, int32_t index) {
    Pipeline().SetStageActive(stage, on, index);
}

void Renderer::OverridePostProcess(std::string_view stage, StageOverride by, std::optional<bool> on) {
    Pipeline().OverrideStage(stage, by, on);
}

int32_t Renderer::GetPostProcessMaterialCount(std::string_view stage) const {
    const PipelineStage *found = Pipeline().FindStage(stage);
    // An unknown stage gives 0, so a loop over its materials simply does not run.
    return found ? found->GetCommandCount() : 0;
}

IMaterial *Renderer::GetPostProcessMaterial(std::string_view stage, int32_t command) const {
    const PipelineStage *found = Pipeline().FindStage(stage);
    return found ? found->GetMaterial(command) : nullptr;
}

void Renderer::AddBlurArea(int32_t left, int32_t right, int32_t top, int32_t bottom) {
    // The area takes its edges in another order than the parameters: the call (10, 50, 20, 80)
    // becomes {10, 20, 50, 80}.
    if (AreaBlur *stage = Pipeline().FindAreaBlur()) stage->AddArea({left, top, right, bottom});
}

void Renderer::ClearBlurArea() {
    if (AreaBlur *stage = Pipeline().FindAreaBlur()) stage->ClearAreas();
}

// --- Targets

ISceneContext *Renderer::GetPostProcessSceneContext(std::string_view target) const {
    const PipelineTargetDesc *found = Pipeline().FindTarget(target);
    // The context still belongs to the target's description, so the caller must not delete it.
    return found ? found->container.get() : nullptr;
}

bool Renderer::InsertPostProcessTarget(std::string_view name, TargetId id) {
    RenderTarget *target = RenderTargetMgr::Instance().GetRenderTarget(id);
    // An unknown id and an internal target are both refused, and the pipeline is left unchanged.
    if (!target || target->IsInternal()) return false;
    Pipeline().AddTarget(name, *target);
    return true;
}

bool Renderer::RemovePostProcessTarget(std::string_view name) { return Pipeline().RemoveTarget(name); }

} // namespace kivo::render
