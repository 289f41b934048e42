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

// True if the step shows a scene or a canvas in the window.
bool IsView(const StepQueue::Entry &entry) {
    return entry.target == kBackBuffer && FindStep(entry.type) && !IsGui(entry) && entry.type != StepType::GlowMask;
}

bool IsPart(const StepQueue::Entry &entry) {
    return entry.target == kBackBuffer && StepView::IsPart(entry.commands ? &*entry.commands : nullptr);
}

bool Clears(const StepQueue::Entry &entry) { return entry.commands && entry.commands->HasClear(); }

bool IsSceneDestroyed(const StepQueue::Entry &entry) { return entry.scene && !entry.GetScene(); }

const math3d::Color32 *FindBackground(const SceneContext &scene) {
    return scene.GetEnvironment() ? &scene.GetEnvironment()->background : nullptr;
}

// The color around the view in the image for the stages. Null, which means the window's color, if the scene brings no
// background.
const math3d::Color32 *FindBorderColor(const StepView &view) {
    const bool bringsNone = view.commands && view.commands->HasClear() && !view.commands->FillsViewport();
    return bringsNone ? nullptr : FindBackground(view.scene);
}

// Binds the target, and clears it unless the view's own clear covers all of it. A view with a viewport leaves the
// window alone, because that has been cleared already.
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

// Draws the masks that the post-process stages read. Each technique clears its mask first. So if a scene only adds to
// the image, techniques without items in it are skipped.
void DrawMasks(const StepView &view) {
    for (ext::Kind kind : {ext::Bloom, ext::SmoothOutline, ext::Glow, ext::Halo}) {
        ExtTechnique *technique = ExtTechniqueRegistry::Instance().FindInitialized(kind);
        if (technique && !(view.continuesImage && view.scene.GetExtItems(kind).empty())) technique->Render(view.scene);
    }
    view.scene.FillContainers();
}

void DrawBound(const RenderStep &step, const StepView &view, bool runsStages) {
    step.Render(view);
    RestoreColorMask();
    if (view.isMainView) DrawMasks(view);
    if (!runsStages || !PostProcessPipeline::Instance().Render(step, view)) step.RenderAfterPostProcess(view);
    step.RenderLabels(view);
    view.target.Resolve();
}

// Draws the view with deferred lighting. The step draws only what the light pre-pass has left, and must not clear what
// the pre-pass has drawn.
bool DrawDeferred(const RenderStep &step, const StepView &view, bool runsStages) {
    SceneLightPrepassPipeline &prepass = SceneLightPrepassPipeline::Instance();
    if (!prepass.IsEnabled() || !prepass.RenderGBuffer(view)) return false;
    prepass.SetBackgroundColor(FindBackground(view.scene));
    prepass.Render(view);
    const RenderCommand viewport = view.commands ? view.commands->WithoutClear(~0u) : RenderCommand();
    DrawBound(step, {view.scene, view.target, &viewport, view.isMainView, view.continuesImage}, runsStages);
    prepass.RestoreItems(view.scene);
    return true;
}

// True if the frame will be saved as an image, and so has to be complete.
bool IsFrameCaptured() { return IsScreenshotWaiting() || IsCaptureToTextureWaiting(); }

// Binds the image that the stages will read. Call only if something has been drawn into it.
bool BindMainView() {
    PostProcessPipeline &postProcess = PostProcessPipeline::Instance();
    return SceneLightPrepassPipeline::Instance().IsEnabled() ? postProcess.BindRedirectForced(nullptr)
                                                             : postProcess.BindRedirect(nullptr);
}

void RunMainView(const RenderStep &step, const StepView &view, bool runsStages, bool asyncShaders) {
    PostProcessPipeline &postProcess = PostProcessPipeline::Instance();
    if (view.scene.GetEnvironment()) view.scene.MakeCurrent();
    if (!view.continuesImage) { // or the image would be split between two targets
        const RenderMethodEffect::AsyncShaderScope shaderScope(
            asyncShaders); // a canvas can be shown without stages, too
        postProcess.PrepareFrame();
    }
    step.RenderDepends(view);
    RestoreColorMask();
    if (DrawDeferred(step, view, runsStages)) return;
    if (postProcess.BindRedirect(FindBorderColor(view), view.IsPart()) || BindAndClear(view))
        DrawBound(step, view, runsStages);
}

// The window may have the colors of the main view, but not its depth.
void PrepareDepth(const StepView &view) {
    if (!view.IsBackBuffer()) return;
    if (view.commands && view.commands->ClearsDepth())
        PostProcessPipeline::Instance().CancelSceneDepthCopy();
    else if (view.scene.GetEnvironment())
        PostProcessPipeline::Instance().CopySceneDepthToWindow();
}

void RunStep(const RenderStep &step, const StepView &view, bool runsStages, bool asyncShaders) {
    const RenderMethodEffect::SceneScope active(&view.scene);
    const bool isShown = view.IsBackBuffer() && view.scene.GetEnvironment();
    const RenderMethodEffect::AsyncShaderScope shaderScope(isShown && asyncShaders);
    if (view.isMainView) return RunMainView(step, view, runsStages, asyncShaders);
    step.RenderDepends(view);
    RestoreColorMask();
    PrepareDepth(view);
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
    isWindowCleared_ = wasWindowCleared_ = isViewOpen_ = false;
    part_ = FramePart::World;
    mainPart_.reset();
}

void StepQueue::BeginPart(FramePart part) {
    part_ = part;
    // What scripts draw after the world goes to the window, even if the last step has drawn into a texture.
    if (part == FramePart::Scripts && GetCurrent() && GetCurrent()->target != kBackBuffer) current_ = kNone;
}

void StepQueue::Add(StepType type, TargetId target, SceneContext *scene, const RenderCommand *commands) {
    current_ = entries_.size();
    entries_.push_back({type, target, part_, scene ? scene->GetHandle() : nullptr});
    if (commands) entries_.back().commands = *commands;
    if (!mainPart_ && IsView(entries_.back())) mainPart_ = part_;
}

void StepQueue::AddCustom(std::shared_ptr<ICustomStep> step, TargetId target) {
    entries_.push_back({.type = StepType::Custom, .target = target, .part = part_, .custom = std::move(step)});
}

const StepQueue::Entry *StepQueue::FindOnBackBuffer() const {
    const auto first = std::ranges::find_if(
        entries_, [](const Entry &entry) { return entry.target == kBackBuffer && entry.GetScene(); });
    return first != entries_.end() ? &*first : nullptr;
}

// Canvases have no environment. A scene inside a canvas has one, and its own camera, so it does not count.
const StepQueue::Entry *StepQueue::FindMainView() const {
    const auto isCanvas = [](const Entry &entry) {
        return entry.part == FramePart::Canvases && IsView(entry) && entry.GetScene() &&
               !entry.GetScene()->GetEnvironment();
    };
    const auto last = std::find_if(entries_.rbegin(), entries_.rend(), isCanvas);
    return mainPart_ == FramePart::Canvases && last != entries_.rend() ? &*last : FindOnBackBuffer();
}

void StepQueue::Visit(size_t index, const std::function<void(StepType)> &action) {
    const size_t before = std::exchange(current_, index);
    action(entries_[index].type);
    current_ = before;
}

bool StepQueue::VisitFirstOnBackBuffer(const std::function<void(StepType)> &action) {
    const Entry *first = FindOnBackBuffer();
    if (!first) return false;
    if (const auto index = size_t(first - entries_.data()); index >= retired_) Visit(index, action);
    return true;
}

bool StepQueue::VisitMainView(const std::function<void(StepType)> &action) {
    const bool mayFollow = part_ != FramePart::Ui && (!mainPart_ || IsGrowing());
    const Entry *view = mayFollow ? nullptr : FindMainView();
    if (!view) return false;
    const auto index = size_t(view - entries_.data());
    if (index >= retired_ || index == current_)
        Visit(index, action);
    else if (Reopen(*view->GetScene()))
        Visit(entries_.size() - 1, action);
    return true;
}

// Adds a step for a scene that has already been drawn, so that more can be drawn on top of its latest image. Returns
// false if the scene's last step has not run yet, or does not draw on the window.
bool StepQueue::Reopen(SceneContext &scene) {
    const auto latest = std::find_if(entries_.rbegin(), entries_.rend(),
                                     [&](const Entry &entry) { return entry.GetScene() == &scene; });
    Entry entry = *latest;
    if (size_t(entries_.rend() - latest) > retired_ || entry.target != kBackBuffer) return false;
    scene.Reset();
    if (entry.commands) entry.commands = entry.commands->WithoutClear(~0u);
    entry.part = FramePart::Ui; // so that the stages do not run for it again
    entries_.push_back(std::move(entry));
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

// --- The main view

// True if the step covers the whole window, and is not just laid over an earlier view. A step that clears is an overlay
// if a view comes before it. But a 3D scene in a canvas always clears the depth, and still belongs to the main view. So
// among canvases, a step that clears is an overlay only after the GUI.
bool StepQueue::FillsMainView(const Entry &entry) const {
    if (!IsView(entry) || entry.part != mainPart_ || IsPart(entry) || IsSceneDestroyed(entry)) return false;
    return !Clears(entry) || std::none_of(entries_.data(), &entry, entry.part < FramePart::Canvases ? IsView : IsGui);
}

StepQueue::PostProcessMode StepQueue::FindPostProcessMode(const Entry &entry, const RenderCommand *commands) const {
    if (!IsView(entry)) return PostProcessMode::None;
    if (entry.part == mainPart_) {
        if (IsGrowing()) return PostProcessMode::Partial;
        const auto fills = [this](const Entry &other) { return FillsMainView(other); };
        if (std::any_of(&entry + 1, entries_.data() + entries_.size(), fills)) return PostProcessMode::Partial;
        if (fills(entry)) return PostProcessMode::Complete;
    }
    if (Clears(entry) && std::any_of(entries_.data(), &entry, IsGui)) return PostProcessMode::None;
    const bool isAlone =
        (commands && commands->FillsViewport()) ||
        (IsPart(entry) && IsAreaUnused(entry, *RenderTargetMgr::Instance().GetRenderTarget(kBackBuffer)));
    return isAlone ? PostProcessMode::Separate : PostProcessMode::None;
}

// Call if the step that would have completed the main view is missing.
void StepQueue::FinishMainView() {
    isViewOpen_ = false;
    RenderTarget &window = *RenderTargetMgr::Instance().GetRenderTarget(kBackBuffer);
    if (BindMainView()) PostProcessPipeline::Instance().Render(RenderStep(), {emptyScene_, window});
}

// --- Runs

void StepQueue::Run() {
    isRunning_ = true;
    isWindowCleared_ = wasWindowCleared_;
    if (HasLateItems()) RunLate(entries_[current_]);
    // By index, because a custom step may queue more.
    for (size_t index = retired_; index < entries_.size(); ++index) RunEntry(index);
    if (isViewOpen_ && !IsGrowing()) FinishMainView();
    if (!entries_.empty() && entries_.back().type == StepType::Custom) device::KivoDevice::Current()->ResetStates();
    isRunning_ = false;
}

void StepQueue::Retire() {
    retired_ = entries_.size();
    wasWindowCleared_ = isWindowCleared_;
    if (SceneContext *scene = GetCurrent() ? GetCurrent()->GetScene() : nullptr) scene->Reset();
}

void StepQueue::Finish() {
    ClearWindow(nullptr, false);
    current_ = kNone;
    hasShownView_ |= std::ranges::any_of(entries_, IsView);
}

// The first step on the window finds it cleared to its own color, unless it is a scene that fills the window and brings
// its own background. If only parts of the window have been drawn so far, such a scene can still clear it.
void StepQueue::ClearWindow(const Entry *first, bool isMainView) {
    if (std::exchange(isWindowCleared_, true)) return;
    const bool keepsToViewport =
        first && (first->target != kBackBuffer || (first->commands && first->commands->GetViewport()));
    RenderTarget &window = *RenderTargetMgr::Instance().GetRenderTarget(kBackBuffer);
    if (isMainView && !keepsToViewport && !Clears(*first)) return;
    if (!window.Apply()) return;
    RestoreColorMask();
    window.ForceClear();
    if (!first || (first->target == kBackBuffer && !IsPart(*first))) window.MarkCleared();
}

bool StepQueue::IsAreaUnused(const Entry &entry, const RenderTarget &target) const {
    const Viewport area = GetArea(entry, target);
    return std::none_of(entries_.data(), &entry, [&](const Entry &earlier) {
        const RenderTarget *other = RenderTargetMgr::Instance().GetRenderTarget(earlier.target);
        const bool isSame = other == &target || (other && other->IsBackBuffer() && target.IsBackBuffer());
        return isSame && Overlap(area, GetArea(earlier, *other));
    });
}

// If the step has its own image in a part of the target, adds the scene's background color to its commands.
std::optional<RenderCommand> StepQueue::GetCommands(const Entry &entry, const RenderTarget &target) const {
    std::optional<RenderCommand> commands = entry.commands;
    const bool isWindowPart = target.IsBackBuffer() && target.GetId() != kBackBuffer;
    const math3d::Color32 *color = entry.GetScene() ? FindBackground(*entry.GetScene()) : nullptr;
    if (!commands || !commands->HasOwnBackground() || !color || !(commands->GetViewport() || isWindowPart))
        return commands;
    if (isWindowPart && !commands->GetViewport()) commands->SetClearDepth(true, 1); // it uses the window's depth
    if (target.IsBackBuffer() && !color->Alpha()) return commands; // transparent: it is drawn over the old content
    if (commands->CoversOthers() || IsAreaUnused(entry, target)) commands->FillViewport(*color);
    return commands;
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
    if (IsSceneDestroyed(entry) || (!step && !entry.custom)) return;
    const std::optional<RenderCommand> commands = GetCommands(entry, *target); // a copy: adding entries moves `entry`
    const PostProcessMode mode = FindPostProcessMode(entry, commands ? &*commands : nullptr);
    const bool isMainView = mode != PostProcessMode::None,
               runsStages = mode == PostProcessMode::Separate || mode == PostProcessMode::Complete;
    if (target->IsBackBuffer()) ClearWindow(&entry, isMainView);
    if (isViewOpen_ && target->IsBackBuffer() && (mode == PostProcessMode::None || mode == PostProcessMode::Separate))
        FinishMainView();
    RestoreColorMask();
    if (!step) {
        const std::shared_ptr<ICustomStep> custom = std::move(entry.custom);
        if (target->Apply()) custom->Render();
        return;
    }
    SceneContext &scene = entry.scene ? *entry.GetScene() : emptyScene_;
    const bool continuesImage = isMainView && std::exchange(isViewOpen_, mode == PostProcessMode::Partial);
    const StepView view{scene, *target, commands ? &*commands : nullptr, isMainView, continuesImage};
    const bool mayContinue = mode == PostProcessMode::Complete && entry.part == part_;
    RunStep(*step, view, runsStages, hasShownView_ && !IsFrameCaptured());
    // A later step that continues this image would replace what is drawn after post-processing. So draw that into the
    // image, too.
    if (mayContinue && PostProcessPipeline::Instance().BindPicture()) {
        step->RenderAfterPostProcess(view);
        step->RenderLabels(view);
        target->Apply();
    }
}

void StepQueue::RunLate(const Entry &entry) {
    RenderTarget *target = RenderTargetMgr::Instance().GetRenderTarget(entry.target);
    const RenderStep *step = FindStep(entry.type);
    if (target && !isViewOpen_) PrepareDepth({*entry.GetScene(), *target});
    if (!target || !step || !((isViewOpen_ && target->IsBackBuffer() && BindMainView()) || target->Apply())) return;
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
        if (FindPostProcessMode(entry, entry.commands ? &*entry.commands : nullptr) != PostProcessMode::None)
            step->SetAttributeBool("", "PostProcess", true);
        if (entry.commands) entry.commands->WriteReport(step);
        if (const RenderTarget *target = RenderTargetMgr::Instance().GetRenderTarget(entry.target))
            target->WriteReport(step.AddChild("RenderTarget"));
        if (const SceneContext *scene = entry.GetScene()) scene->Dump(step);
    }
}

} // namespace kivo::render
