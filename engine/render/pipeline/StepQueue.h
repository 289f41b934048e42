#pragma once

#include "engine/render/IRenderer.h"
#include "engine/render/pipeline/SceneContext.h"
#include "engine/render/target/RenderCommand.h"

#include <functional>

namespace kivo::render {

class RenderStep;
class RenderTarget;

// Queues the steps of a frame, and runs them. A frame may have several runs: a render context has only one transform
// and one geometry, so a second view of a scene waits until the first has been drawn. Entries refer to targets by id
// and to scenes by handle, so both may be destroyed before the run. Main thread.
class StepQueue {
public:
    struct Entry {
        StepType type;
        TargetId target;
        FramePart part = FramePart::World;
        SceneContext::Handle scene; // empty if the step has no scene
        std::optional<RenderCommand> commands;
        std::shared_ptr<ICustomStep> custom;

        SceneContext *GetScene() const { return scene ? *scene : nullptr; }
    };

    void Clear();
    // Steps that are queued from now on belong to this part of the frame.
    void BeginPart(FramePart part);
    void Add(StepType type, TargetId target, SceneContext *scene, const RenderCommand *commands);
    void AddCustom(std::shared_ptr<ICustomStep> step, TargetId target);
    // The last step queued with Add. Null after Finish. Valid until the next step is queued.
    const Entry *GetCurrent() const { return current_ < entries_.size() ? &entries_[current_] : nullptr; }
    // Calls `action` while the first step that draws a scene on the back buffer is the current step. Returns false if
    // there is none yet. If that step has already been drawn, `action` is not called.
    bool VisitFirstOnBackBuffer(const std::function<void(StepType)> &action);
    // The same for the main view. If several canvases make it up, uses the last one. If it has already been drawn, adds
    // a step that draws on top of it. Also returns false while more canvases may follow.
    bool VisitMainView(const std::function<void(StepType)> &action);
    // True if the next run would draw the scene.
    bool IsWaiting(const SceneContext &scene) const;

    // Runs the steps in order. Can be called again, but custom steps run only once.
    void Run();
    // Call if the frame continues after a run. Steps that have run do not run again. What is added to the last step's
    // scene from now on is drawn on top of its image.
    void Retire();
    // Call after the last run of the frame. If nothing was drawn on the window, fills it with its own color.
    void Finish();
    // Writes the element "RenderStepList".
    void WriteReport(const utils::XmlDoc &parent) const;

private:
    static constexpr size_t kNone = SIZE_MAX;

    // How post-processing applies to a step.
    enum class PostProcessMode {
        None,     // the step draws on top of finished images, or elsewhere
        Separate, // the step has its own image, for which the stages run
        Partial,  // the step draws a part of the main view's image, and more will follow
        Complete  // the step completes that image, so the stages run now
    };

    bool IsGrowing() const { return part_ == FramePart::Canvases && mainPart_ == part_; }
    bool FillsMainView(const Entry &entry) const;
    PostProcessMode FindPostProcessMode(const Entry &entry, const RenderCommand *commands) const;
    const Entry *FindOnBackBuffer() const;
    const Entry *FindMainView() const;
    void Visit(size_t index, const std::function<void(StepType)> &action);
    bool Reopen(SceneContext &scene);

    bool HasLateItems() const;
    bool IsAreaUnused(const Entry &entry, const RenderTarget &target) const;
    void ClearWindow(const Entry *first, bool isMainView);
    void FinishMainView();
    std::optional<RenderCommand> GetCommands(const Entry &entry, const RenderTarget &target) const;
    void RunEntry(size_t index);
    void RunLate(const Entry &entry);

    FramePart part_ = FramePart::World;
    std::optional<FramePart> mainPart_; // the first part that draws a scene on the window
    bool isViewOpen_ = false;           // its stages have not run yet
    std::vector<Entry> entries_;
    size_t current_ = kNone;
    size_t retired_ = 0; // number of entries that have been drawn
    bool isRunning_ = false;
    bool isWindowCleared_ = false;
    bool wasWindowCleared_ = false; // before this run
    // In an earlier frame. The first frame waits for all shaders, because nothing moves yet that this could interrupt.
    bool hasShownView_ = false;
    SceneContext emptyScene_; // for steps without a scene
};

} // namespace kivo::render
