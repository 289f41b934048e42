#include "engine/render/pipeline/StepQueue.h"

#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/render/extended/ExtTechniqueRegistry.h"
#include "engine/render/pipeline/RenderMethodEffect.h"
#include "engine/render/pipeline/SceneForwardPipeline.h"
#include "engine/render/pipeline/SceneLightPrepassPipeline.h"
#include "engine/render/postprocess/PostProcessPipeline.h"
#include "engine/render/target/RenderTargetMgr.h"
#include "engine/utils/xml/XmlDoc.h"

namespace kivo::render {

namespace {

const RenderStep *FindStep(StepType type) {
    static const SceneForwardPipeline forward;
    static const RenderStep plain;
    static const UIRenderStep ui;
    static const GlowMaskStep glowMask;
    switch (type) {
    case StepType::Default:
    case StepType::Forward:
        return &forward;
    case StepType::Base:
        return &plain;
    case StepType::UI:
        return &ui;
    case StepType::GlowMask:
        return &glowMask;
    default:
        return nullptr;
    }
}

bool IsGui(const StepQueue::Entry &entry) { return entry.target == kBackBuffer && entry.type == StepType::UI; }

// The view that post-processing, shadows and mirrors are for. A scene that clears for itself after some GUI is an inset
// of that: post-processing it would wipe the GUI.
bool IsMainView(const std::vector<StepQueue::Entry> &entries, const StepQueue::Entry &entry) {
    if (entry.target != kBackBuffer || IsGui(entry)) return false;
    return !(entry.commands && entry.commands->HasClear() && std::any_of(entries.data(), &entry, IsGui));
}

bool IsSceneGone(const StepQueue::Entry &entry) { return entry.scene && !entry.GetScene(); }

const math3d::Color32 *FindBackground(const SceneContext &scene) {
    return scene.GetEnvironment() ? &scene.GetEnvironment()->background : nullptr;
}

bool BindAndClear(const StepView &view) {
    if (!view.target.Apply()) return false;
    if (view.commands && view.commands->HasClear())
        view.target.MarkCleared();
    else
        view.target.ClearOnce(FindBackground(view.scene));
    return true;
}

// What the stages of the post-processing will read.
void DrawMasks(SceneContext &scene) {
    for (ext::Kind kind : {ext::SmoothOutline, ext::Glow, ext::Halo})
        if (ExtTechnique *technique = ExtTechniqueRegistry::Instance().FindInitialized(kind)) technique->Render(scene);
}

void DrawBound(const RenderStep &step, const StepView &view, bool isMainView) {
    step.Render(view);
    RestoreColorMask();
    if (isMainView) DrawMasks(view.scene);
    if (!isMainView || !PostProcessPipeline::Instance().Render(step, view)) step.RenderAfterPostProcess(view);
    view.target.Resolve();
}

// The step draws what the light pre-pass has left, and must not clear what that has lit.
bool DrawDeferred(const RenderStep &step, const StepView &view) {
    SceneLightPrepassPipeline &prepass = SceneLightPrepassPipeline::Instance();
    if (!prepass.IsEnabled() || !prepass.RenderGBuffer(view)) return false;
    prepass.SetBackgroundColor(FindBackground(view.scene));
    prepass.Render(view);
    const RenderCommand viewport = view.commands ? view.commands->WithoutClear(~0u) : RenderCommand();
    DrawBound(step, {view.scene, view.target, &viewport}, true);
    prepass.PutBack(view.scene);
    return true;
}

void RunMainView(const RenderStep &step, const StepView &view) {
    PostProcessPipeline &postProcess = PostProcessPipeline::Instance();
    postProcess.PrepareFrame();
    step.RenderDepends(view);
    RestoreColorMask();
    if (DrawDeferred(step, view)) return;
    if (postProcess.BindRedirect(FindBackground(view.scene)) || BindAndClear(view)) DrawBound(step, view, true);
}

void RunStep(const RenderStep &step, const StepView &view, bool isMainView) {
    const RenderMethodEffect::SceneScope active(&view.scene);
    if (isMainView)
        RunMainView(step, view);
    else if (view.IsBackBuffer() ? view.target.Apply() : BindAndClear(view))
        DrawBound(step, view, false);
}

} // namespace

void StepQueue::Clear() {
    entries_.clear();
    current_ = kNone;
}

void StepQueue::Add(StepType type, TargetId target, SceneContext *scene, const RenderCommand *commands) {
    current_ = entries_.size();
    entries_.push_back({type, target, scene ? scene->GetHandle() : nullptr});
    if (commands) entries_.back().commands = *commands;
}

void StepQueue::AddCustom(std::shared_ptr<ICustomStep> step, TargetId target) {
    entries_.push_back({.type = StepType::Custom, .target = target, .custom = std::move(step)});
}

void StepQueue::VisitFirstOnBackBuffer(const std::function<void(StepType)> &action) {
    const auto first = std::ranges::find_if(
        entries_, [](const Entry &entry) { return entry.target == kBackBuffer && entry.GetScene(); });
    if (first == entries_.end()) return;
    const size_t before = std::exchange(current_, size_t(first - entries_.begin()));
    action(first->type);
    current_ = before;
}

// The first thing that is drawn there has to be a scene, which brings its background along.
bool StepQueue::IsBackBufferClearedByStep() const {
    const auto first = std::ranges::find_if(entries_, [](const Entry &entry) {
        return entry.target == kBackBuffer && (entry.custom || FindStep(entry.type)) && !IsSceneGone(entry);
    });
    return first != entries_.end() && IsMainView(entries_, *first) && !first->custom &&
           !(first->commands && first->commands->HasClear());
}

void StepQueue::Run() {
    RenderTarget &backBuffer = *RenderTargetMgr::Instance().GetRenderTarget(kBackBuffer);
    if (!IsBackBufferClearedByStep() && backBuffer.Apply()) {
        RestoreColorMask();
        backBuffer.ForceClear();
        backBuffer.MarkCleared();
    }
    // By index: a custom step may queue more.
    for (size_t index = 0; index < entries_.size(); ++index) RunEntry(index);
    if (!entries_.empty() && entries_.back().type == StepType::Custom) device::KivoDevice::Current()->ResetStates();
    current_ = kNone;
}

void StepQueue::RunEntry(size_t index) {
    Entry &entry = entries_[index];
    RenderTarget *target = RenderTargetMgr::Instance().GetRenderTarget(entry.target);
    const RenderStep *step = FindStep(entry.type);
    if (!target || (!step && entry.type != StepType::Custom)) {
        common::LogError("Render step of type %d on target %d is left out: there is no such %s.", int(entry.type),
                         entry.target, target ? "type" : "target");
        return;
    }
    RestoreColorMask();
    if (!step) {
        const std::shared_ptr<ICustomStep> custom = std::move(entry.custom);
        if (custom && target->Apply()) custom->Render();
    } else if (!IsSceneGone(entry)) {
        const std::optional<RenderCommand> commands = entry.commands; // the entries move when one is added
        SceneContext &scene = entry.scene ? *entry.GetScene() : emptyScene_;
        RunStep(*step, {scene, *target, commands ? &*commands : nullptr}, IsMainView(entries_, entry));
    }
}

void StepQueue::WriteReport(const utils::XmlDoc &parent) const {
    const utils::XmlDoc list = parent.AddChild("RenderStepList");
    for (const Entry &entry : entries_) {
        const utils::XmlDoc step = list.AddChild("RenderStep");
        step->SetAttributeInt("", "type", int32_t(entry.type));
        if (IsMainView(entries_, entry)) step->SetAttributeBool("", "PostProcess", true);
        if (entry.commands) entry.commands->WriteReport(step);
        if (const RenderTarget *target = RenderTargetMgr::Instance().GetRenderTarget(entry.target))
            target->WriteReport(step.AddChild("RenderTarget"));
        if (const SceneContext *scene = entry.GetScene()) scene->Dump(step);
    }
}

} // namespace kivo::render
