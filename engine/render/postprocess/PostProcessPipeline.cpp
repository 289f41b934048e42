// Creates, releases and switches the pipeline. PipelineFile.cpp reads its file, and PipelineFrame.cpp runs it.
#include "engine/render/postprocess/PostProcessPipeline.h"

#include "engine/device/KivoDevice.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/render/D3DDevice.h"
#include "engine/render/RenderSwitches.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/render/material/MaterialController.h"
#include "engine/render/pipeline/RenderStep.h"
#include "engine/render/postprocess/StageClasses.h"

namespace kivo::render {

namespace {

// The stage that scales the picture up under dynamic resolution, if no other stage does.
constexpr std::string_view kDynamicStage = "dynamicRT";

// MakeTargets registers this as the finder that materials use to look up a target by name. A hit
// also changes the target's clear color. The color is only set if there is a texture, because
// GetTexture returns null without a target, so `target` can be used here.
ITexture *GetTargetTexture(const char *name, uint32_t clearColor) {
    const PipelineTargetDesc *desc = PostProcessPipeline::Instance().FindTarget(name);
    ITexture *texture = desc ? desc->GetTexture() : nullptr;
    if (texture) desc->target->SetClearColor(clearColor);
    return texture;
}

// An effect's parameter of type `bool` is stored as an integer.
bool IsSet(const ParamValue &value) {
    // Tries the value as a bool first and then as an integer. A value that is neither counts as
    // off.
    bool on = false;
    int32_t number = 0;
    return (value.GetBool(on) && on) || (value.GetInt(number) && number);
}

} // namespace

PostProcessPipeline &PostProcessPipeline::Instance() {
    // Allocated and never freed, because the destructor is deleted. So the pipeline can still be
    // reached while other static objects are destroyed at exit.
    static PostProcessPipeline &pipeline = *new PostProcessPipeline;
    return pipeline;
}

PostProcessPipeline::PostProcessPipeline() = default;

// --- Creation and release

// Creates the targets even for a stage that still waits for its shaders, because its containers collect draws before
// the frame.
bool PostProcessPipeline::Build() { return !IsNeededFor(on_) || MakeTargets(); }

// Build passes `on_` and IsActive passes `due_`. If the only stage still waits for its shaders,
// and the rate is 1 without redirection, the targets are therefore created, but the view is still
// drawn directly to the window. A rate other than 1 counts even while the pipeline is disabled.
bool PostProcessPipeline::IsNeededFor(const std::vector<PipelineStage *> &stages) const {
    return rate_ != 1 || !stages.empty() || (enabled_ && redirectBackbuffer_);
}

bool PostProcessPipeline::MakeTargets() {
    if (!built_ && FindTarget(kRedirect) && !D3DDevice::Instance().IsLost()) {
        // Must be set before UpdateTargets, which returns early while it is false. It stays true
        // even if a target could not be created, so the result comes from HasTargets and not from
        // this flag.
        built_ = true;
        MaterialController::SetTargetFinder(GetTargetTexture);
        UpdateTargets();
    }
    return HasTargets();
}

void PostProcessPipeline::UpdateTargets() {
    // Reset even if nothing is built, so that the next PrepareFrame calls PrepareStages again.
    prepared_ = false;
    if (!built_) return;
    const DeviceMode &mode = D3DDevice::Instance().GetMode();
    const PipelineOutput output{
        .window = {mode.width, mode.height}, .scene = {mode.renderWidth, mode.renderHeight}, .rate = rate_};
    targets_.Update(output, [this](std::string_view name) {
        // Counts the stages in `on_`, not in `due_`. A stage that waits for its shaders thus keeps
        // its targets, and they are not created and released again as stages become due.
        return int32_t(std::ranges::count_if(on_, [&](const auto *stage) { return stage->Reads(name); }));
    });
}

bool PostProcessPipeline::HasTargets() {
    const auto isThere = [this](std::string_view name) { return FindTarget(name)->target != nullptr; };
    return built_ && GetSceneDepthTexture() && isThere(kRedirect) && std::ranges::all_of(kPipeTargets, isThere);
}

// Creates them at first use, so that a game without post-processing needs no shaders for it.
std::array<PipelineStage *, 2> PostProcessPipeline::GetCopyStages() {
    for (std::unique_ptr<PipelineStage> *stage : {&copyStage_, &showStage_})
        if (!*stage) (*stage = std::make_unique<PipelineStage>())->InitAsCopy();
    // The order does not matter to the callers here, which ask both stages the same question.
    return {copyStage_.get(), showStage_.get()};
}

bool PostProcessPipeline::CanDraw() {
    // MakeTargets comes first, so the copy stages are not created while there are no targets.
    return MakeTargets() && std::ranges::all_of(GetCopyStages(), &PipelineStage::IsSupported);
}

void PostProcessPipeline::InvalidateEffects() const {
    for (const auto &stage : stages_) stage->InvalidateEffects();
    if (depthStage_) depthStage_->InvalidateEffects();
}

void PostProcessPipeline::ReleaseStageTargets() {
    for (const auto &stage : stages_) stage->ReleaseStageTargets();
    for (PipelineStage *stage : {copyStage_.get(), showStage_.get(), depthStage_.get()})
        if (stage) stage->ReleaseStageTargets();
}

void PostProcessPipeline::ReleaseTargets() {
    ReleaseStageTargets();
    // With `built_` false, UpdateTargets does nothing until MakeTargets has run again.
    // `sceneTarget_` is reset so that it does not outlive the targets released below.
    built_ = prepared_ = false;
    sceneTarget_ = nullptr;
    isSceneDepthCopyPending_ = false;
    targets_.ReleaseTargets();
}

void PostProcessPipeline::ReleaseAll() {
    ReleaseTargets();
    MaterialController::SetTargetFinder(nullptr);
    // `on_` and `due_` hold plain pointers into `stages_`, so the stages are switched off and both
    // lists emptied before the stages are destroyed.
    for (PipelineStage *stage : on_) stage->SetOn(false);
    on_.clear();
    due_.clear();
    stages_.clear();
    copyStage_.reset();
    showStage_.reset();
    depthStage_.reset();
    targets_.Clear();
}

void PostProcessPipeline::Shutdown() {
    ReleaseAll();
    enabled_ = true;
    redirectBackbuffer_ = restoreSceneDepth_ = false;
    rate_ = 1;
}

// --- Switches

bool PostProcessPipeline::Enable(bool on) {
    enabled_ = on;
    // After the release, the UpdateTargets inside UpdateStages has no effect, and the Build at its
    // end creates the targets for the new list. The Build below then only reports the result.
    ReleaseTargets();
    UpdateStages();
    return Build();
}

bool PostProcessPipeline::SetRenderRate(float rate) {
    // A higher rate would not look any better, but its targets could use up all memory.
    constexpr float kMaxRate = 4;
    rate_ = std::min(rate, kMaxRate);
    // The sizes of the targets depend on the rate, so existing ones cannot be kept. For example, a
    // rate of 6 becomes 4, and the targets are created for 4.
    ReleaseTargets();
    return Build();
}

// Depends on the `due_` of the last ChooseStages, so a stage that has just been switched on does
// not count until the next PrepareFrame.
bool PostProcessPipeline::IsActive() const { return IsNeededFor(due_); }

// --- Stages

PipelineStage *PostProcessPipeline::FindStage(std::string_view id) const {
    // Only stages with a matching id are loaded. If one fails to load, the search goes on to the
    // next stage with the same id.
    const auto found =
        std::ranges::find_if(stages_, [&](const auto &stage) { return stage->GetId() == id && stage->Load(); });
    return found != stages_.end() ? found->get() : nullptr;
}

AreaBlur *PostProcessPipeline::FindAreaBlur() const { return dynamic_cast<AreaBlur *>(FindStage("area_blur")); }

void PostProcessPipeline::SetStageActive(std::string_view id, bool active, int32_t index) {
    SwitchStages(id, [&](PipelineStage &stage) { stage.SetActive(active, index); });
}

void PostProcessPipeline::OverrideStage(std::string_view id, StageOverride by, std::optional<bool> on) {
    SwitchStages(id, [&](PipelineStage &stage) { stage.Override(by, on); });
}

void PostProcessPipeline::SwitchStages(std::string_view id, auto change) {
    // Changes all stages with this id, without loading them.
    for (const auto &stage : stages_)
        if (stage->GetId() == id) change(*stage);

    PipelineStage *dynamic = g_renderSwitches.dynamicResolution ? FindStage(kDynamicStage) : nullptr;
    const auto isOtherReady = [](const auto &stage) { return stage->IsReady() && stage->GetId() != kDynamicStage; };
    // Once another stage is ready, the dynamic stage is no longer needed. It is switched off
    // directly, because SetStageActive would call this method again.
    if (dynamic && std::ranges::any_of(stages_, isOtherReady))
        for (int32_t each : {0, 1}) dynamic->SetActive(false, each);

    UpdateStages();
}

void PostProcessPipeline::UpdateStages() {
    // Builds the list anew in the order of `stages_`. SetOn is called for the stages that are off,
    // too. If targets exist, UpdateTargets counts their users again. If not, Build creates them as
    // soon as they are needed.
    on_.clear();
    for (const auto &stage : stages_) {
        const bool isOn = enabled_ && stage->IsReady();
        stage->SetOn(isOn);
        if (isOn) on_.push_back(stage.get());
    }
    UpdateTargets();
    Build();
}

bool PostProcessPipeline::IsStageActive(std::string_view id) const {
    // Does not look at `enabled_`, so a stage can be active while the whole pipeline is off.
    return std::ranges::any_of(stages_, [&](const auto &stage) { return stage->GetId() == id && stage->IsReady(); });
}

bool PostProcessPipeline::IsStageSupported(std::string_view id) const {
    PipelineStage *stage = FindStage(id);
    return stage && stage->IsSupported();
}

// --- Targets

void PostProcessPipeline::AddTarget(std::string_view name, RenderTarget &target) {
    PipelineTargetDesc &desc = targets_.Add(name);
    // Only `target` is set and `own` stays empty, which is what marks the target as external.
    desc.target = &target;
    desc.useCount = 1;
    UpdateTargets();
}

void PostProcessPipeline::RemoveExternalTarget(const RenderTarget &target) {
    // If nothing was removed, the stages keep their targets.
    if (!targets_.RemoveExternal(target)) return;
    ReleaseStageTargets();
    UpdateTargets();
}

bool PostProcessPipeline::RemoveTarget(std::string_view name) {
    ReleaseStageTargets();
    if (!targets_.Remove(name)) return false;
    UpdateTargets();
    return true;
}

// --- Before a frame

void PostProcessPipeline::PrepareFrame() {
    isSceneDepthCopyPending_ = false;
    // Must come before IsActive, which looks at the list that this call fills.
    ChooseStages();
    if (!IsActive() || !MakeTargets()) return;
    if (!prepared_) PrepareStages();
    PrepareGradingMask();
    RestoreColorMask();
    // Comes after PrepareGradingMask, so a mask whose color has just changed is cleared before
    // this frame draws into it.
    targets_.ClearPendingTargets();
}

void PostProcessPipeline::ChooseStages() {
    due_.clear();
    // Without this check, GetCopyStages would create its stages, and need their shaders, in a game
    // that runs no stage.
    const bool mayRun = !on_.empty() || g_renderSwitches.dynamicResolution;
    const bool canCopy = mayRun && std::ranges::all_of(GetCopyStages(), &PipelineStage::CanRun);
    std::vector<const PipelineStage *> awaited; // wait for shaders, or for a stage whose targets they read
    for (PipelineStage *stage : on_) {
        // CanRun is asked even if the copy stages cannot run yet, because IsReady is checked after
        // it on the next line.
        const bool canRun = stage->CanRun() && canCopy;
        if (!stage->IsReady()) continue; // the driver has refused it
        // Waiting is passed on. If A waits, B begins with A and C begins with B, then all three
        // wait, while a D that begins with none of them still runs. This relies on `on_` being in
        // pipeline order.
        if (canRun && std::ranges::none_of(awaited, [&](const auto *other) { return stage->BeginsWith(*other); }))
            due_.push_back(stage);
        else
            awaited.push_back(stage);
    }
    // Must stay outside the loop, because UpdateStages rebuilds the `on_` that the loop goes
    // through.
    if (!std::ranges::all_of(on_, &PipelineStage::IsReady)) UpdateStages();

    if (!g_renderSwitches.dynamicResolution || !enabled_ || redirectBackbuffer_ || !due_.empty()) return;
    PipelineStage *dynamic = FindStage(kDynamicStage);
    if (!dynamic || !dynamic->CanRun() || !canCopy) return;
    // If no stage is on, the dynamic one is switched on for good. If others are on but still
    // waiting, it only fills in for this frame, as SwitchStages would switch it off again once
    // another stage is ready.
    if (on_.empty())
        for (int32_t index : {0, 1}) SetStageActive(kDynamicStage, true, index);
    due_.push_back(dynamic);
}

void PostProcessPipeline::PrepareStages() {
    image::PixelFormat wanted;
    for (PipelineStage *stage : on_) {
        stage->Prepare();
        // A single stage with this input format is enough to change "Redirect" for all. Without
        // one, `wanted` keeps its initial value.
        if (stage->GetInputFormat() == image::PF_A16fB16fG16fR16f) wanted = stage->GetInputFormat();
    }
    if (PipelineTargetDesc &redirect = *FindTarget(kRedirect); redirect.format != wanted) {
        redirect.format = wanted;
        ReleaseStageTargets();
        // UpdateTargets creates the target again in the new format, since "Redirect" has users. It
        // is recreated only when the format changes, for example when the last stage that needs
        // the wide format goes off.
        targets_.ReleaseTarget(redirect);
        UpdateTargets();
    }
    // Must come last, because the UpdateTargets above resets it.
    prepared_ = true;
}

void PostProcessPipeline::PrepareGradingMask() {
    PipelineTargetDesc *mask = FindTarget(kColorGradingTarget);
    // An external mask is left alone, since its clear color belongs to its owner.
    const PipelineStage *stage = mask && mask->own ? FindStage("color_grading") : nullptr;
    const IMaterial *material = stage ? stage->GetMaterial(0) : nullptr;
    if (!material || !material->GetParamTable()) return;
    const math3d::Color32 color = IsSet(material->GetParamTable()->GetEffectiveValue("mask_enable")) ? 0 : 0xffffffff;
    // The mask is cleared again only if the color changes, as when "mask_enable" goes from off to
    // on and white becomes 0.
    if (color.value == mask->own->GetClearColor().value) return;
    mask->bkColor = color;
    mask->own->SetClearColor(color);
    mask->needsClear = true;
}

} // namespace kivo::render
