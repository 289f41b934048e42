#include "engine/render/pipeline/StepQueue.h"

#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/render/capture/Capture2TexData.h"
#include "engine/render/capture/SaveData.h"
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

// One of several views in the window.
bool IsPart(const StepQueue::Entry &entry) {
    return entry.target == kBackBuffer && entry.commands && entry.commands->GetPart() &&
           *entry.commands->GetPart() != RenderTargetMgr::Instance().GetRenderTarget(kBackBuffer)->GetArea();
}

// The view that post-processing and fog volumes are for. What follows may lie over finished pictures, which another
// run of the stages would wipe: a scene that clears for itself after some GUI, and a canvas over several views.
bool IsMainView(const std::vector<StepQueue::Entry> &entries, const StepQueue::Entry &entry) {
    if (entry.target != kBackBuffer || IsGui(entry)) return false;
    const bool isInset = entry.commands && entry.commands->HasClear();
    const bool isCanvas = entry.GetScene() && !entry.GetScene()->GetEnvironment();
    return !(isInset && std::any_of(entries.data(), &entry, IsGui)) &&
           !(isCanvas && std::any_of(entries.data(), &entry, IsPart));
}

bool IsSceneGone(const StepQueue::Entry &entry) { return entry.scene && !entry.GetScene(); }

const math3d::Color32 *FindBackground(const SceneContext &scene) {
    return scene.GetEnvironment() ? &scene.GetEnvironment()->background : nullptr;
}

// A clear that keeps to a viewport leaves the rest to the target's own, which the window has already.
bool BindAndClear(const StepView &view) {
    if (!view.target.Apply()) return false;
    const bool clears = view.commands && view.commands->HasClear();
    const bool isPart = view.commands && view.commands->GetViewport();
    if (clears && !isPart)
        view.target.MarkCleared();
    else if (!isPart || !view.target.IsBackBuffer())
        view.target.ClearOnce(clears ? nullptr : FindBackground(view.scene));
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
    step.RenderLabels(view);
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

// Somebody has asked for a picture of the frame: it has to be complete.
bool IsFrameKept() { return IsScreenshotWaiting() || IsCaptureToTextureWaiting(); }

void RunMainView(const RenderStep &step, const StepView &view) {
    PostProcessPipeline &postProcess = PostProcessPipeline::Instance();
    {
        const RenderMethodEffect::PatientScope patient(!IsFrameKept()); // a canvas can do without stages, too
        postProcess.PrepareFrame();
    }
    step.RenderDepends(view);
    RestoreColorMask();
    if (DrawDeferred(step, view)) return;
    if (postProcess.BindRedirect(FindBackground(view.scene)) || BindAndClear(view)) DrawBound(step, view, true);
}

void RunStep(const RenderStep &step, const StepView &view, bool isMainView) {
    const RenderMethodEffect::SceneScope active(&view.scene);
    const RenderMethodEffect::PatientScope patient(isMainView && view.scene.GetEnvironment() && !IsFrameKept());
    if (isMainView) return RunMainView(step, view);
    step.RenderDepends(view);
    RestoreColorMask();
    if (view.IsBackBuffer() ? view.target.Apply() : BindAndClear(view)) DrawBound(step, view, false);
}

Viewport GetArea(const StepQueue::Entry &entry, const RenderTarget &target) {
    return entry.commands && entry.commands->GetViewport() ? *entry.commands->GetViewport() : target.GetArea();
}

bool Overlap(const Viewport &a, const Viewport &b) {
    return a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height;
}

} // namespace

void StepQueue::Clear() {
    entries_.clear();
    current_ = kNone;
    retired_ = 0;
    isWindowLaid_ = wasWindowLaid_ = false;
}

void StepQueue::Add(StepType type, TargetId target, SceneContext *scene, const RenderCommand *commands) {
    current_ = entries_.size();
    entries_.push_back({type, target, scene ? scene->GetHandle() : nullptr});
    if (commands) entries_.back().commands = *commands;
}

void StepQueue::AddCustom(std::shared_ptr<ICustomStep> step, TargetId target) {
    entries_.push_back({.type = StepType::Custom, .target = target, .custom = std::move(step)});
}

bool StepQueue::VisitFirstOnBackBuffer(const std::function<void(StepType)> &action) {
    const auto first = std::ranges::find_if(
        entries_, [](const Entry &entry) { return entry.target == kBackBuffer && entry.GetScene(); });
    if (first == entries_.end()) return false;
    const auto index = size_t(first - entries_.begin());
    if (index < retired_) return true;
    const size_t before = std::exchange(current_, index);
    action(first->type);
    current_ = before;
    return true;
}

bool StepQueue::HasLateItems() const {
    return current_ < retired_ && entries_[current_].GetScene() && !entries_[current_].GetScene()->IsEmpty();
}

bool StepQueue::IsWaiting(const SceneContext &scene) const {
    if (isRunning_) return false;
    return (HasLateItems() && entries_[current_].GetScene() == &scene) ||
           std::any_of(entries_.begin() + ptrdiff_t(retired_), entries_.end(),
                       [&](const Entry &entry) { return entry.GetScene() == &scene; });
}

// --- Runs

void StepQueue::Run() {
    isRunning_ = true;
    isWindowLaid_ = wasWindowLaid_;
    if (HasLateItems()) RunLate(entries_[current_]);
    // By index: a custom step may queue more.
    for (size_t index = retired_; index < entries_.size(); ++index) RunEntry(index);
    if (!entries_.empty() && entries_.back().type == StepType::Custom) device::KivoDevice::Current()->ResetStates();
    isRunning_ = false;
}

void StepQueue::Retire() {
    retired_ = entries_.size();
    wasWindowLaid_ = isWindowLaid_;
    if (SceneContext *scene = GetCurrent() ? GetCurrent()->GetScene() : nullptr) scene->Reset();
}

void StepQueue::Finish() {
    LayWindow(nullptr);
    current_ = kNone;
}

// What comes first on the window finds its own colour there, unless it is a scene that fills it, which brings its
// background along. So does one that comes behind parts alone.
void StepQueue::LayWindow(const Entry *first) {
    if (std::exchange(isWindowLaid_, true)) return;
    const bool isPart = first && (first->target != kBackBuffer || (first->commands && first->commands->GetViewport()));
    const bool clears = first && first->commands && first->commands->HasClear();
    RenderTarget &window = *RenderTargetMgr::Instance().GetRenderTarget(kBackBuffer);
    if (first && !first->custom && !isPart && !clears && IsMainView(entries_, *first)) return;
    if (!window.Apply()) return;
    RestoreColorMask();
    window.ForceClear();
    if (!isPart) window.MarkCleared();
}

bool StepQueue::IsUntouched(const Entry &entry, const RenderTarget &target) const {
    const Viewport area = GetArea(entry, target);
    return std::none_of(entries_.data(), &entry, [&](const Entry &earlier) {
        const RenderTarget *other = RenderTargetMgr::Instance().GetRenderTarget(earlier.target);
        const bool isSame = other == &target || (other && other->IsBackBuffer() && target.IsBackBuffer());
        return isSame && Overlap(area, GetArea(earlier, *other));
    });
}

// For a picture of its own in a part of the target.
void StepQueue::AddBackground(const Entry &entry, const RenderTarget &target, RenderCommand &commands) const {
    const bool isWindowPart = target.IsBackBuffer() && target.GetId() != kBackBuffer;
    const math3d::Color32 *color = entry.GetScene() ? FindBackground(*entry.GetScene()) : nullptr;
    if (!commands.HasOwnBackground() || !color || !(commands.GetViewport() || isWindowPart)) return;
    if (isWindowPart && !commands.GetViewport()) commands.SetClearDepth(true, 1); // its depth is the window's
    if (target.IsBackBuffer() && !color->Alpha()) return;                         // it wants to lie over what is there
    if (commands.HasClear() || IsUntouched(entry, target)) commands.FillViewport(*color);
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
    if (IsSceneGone(entry) || (!step && !entry.custom)) return;
    if (target->IsBackBuffer()) LayWindow(&entry);
    RestoreColorMask();
    if (!step) {
        const std::shared_ptr<ICustomStep> custom = std::move(entry.custom);
        if (target->Apply()) custom->Render();
        return;
    }
    std::optional<RenderCommand> commands = entry.commands; // the entries move when one is added
    if (commands) AddBackground(entry, *target, *commands);
    SceneContext &scene = entry.scene ? *entry.GetScene() : emptyScene_;
    RunStep(*step, {scene, *target, commands ? &*commands : nullptr}, IsMainView(entries_, entry));
}

void StepQueue::RunLate(const Entry &entry) {
    RenderTarget *target = RenderTargetMgr::Instance().GetRenderTarget(entry.target);
    const RenderStep *step = FindStep(entry.type);
    if (!target || !step || !target->Apply()) return;
    const RenderCommand viewport = entry.commands ? entry.commands->WithoutClear(~0u) : RenderCommand();
    const StepView view{*entry.GetScene(), *target, &viewport};
    const RenderMethodEffect::SceneScope active(&view.scene);
    DrawBound(*step, view, false);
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
