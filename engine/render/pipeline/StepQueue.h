#pragma once

#include "engine/render/IRenderer.h"
#include "engine/render/pipeline/SceneContext.h"
#include "engine/render/target/RenderCommand.h"

#include <functional>

namespace kivo::render {

class RenderStep;
class RenderTarget;

// The steps of one frame, from their queueing to their run. A frame may have several runs: what is drawn lies in render
// contexts that have one place and one geometry each, so a scene's second view waits until the first has been drawn.
// Targets are known by their ids and scenes by handles, so either may go in between. Main thread.
class StepQueue {
public:
    struct Entry {
        StepType type;
        TargetId target;
        FramePart part = FramePart::World;
        SceneContext::Handle scene; // empty: it was given none
        std::optional<RenderCommand> commands;
        std::shared_ptr<ICustomStep> custom;

        SceneContext *GetScene() const { return scene ? *scene : nullptr; }
    };

    void Clear();
    // The next steps are that part's.
    void BeginPart(FramePart part);
    void Add(StepType type, TargetId target, SceneContext *scene, const RenderCommand *commands);
    void AddCustom(std::shared_ptr<ICustomStep> step, TargetId target);
    // The last that Add has queued; null after Finish. Good until the next is queued.
    const Entry *GetCurrent() const { return current_ < entries_.size() ? &entries_[current_] : nullptr; }
    // For as long as the action runs, the first step that draws a scene there is the current one. False while there is
    // none. Once that has been drawn the action is left out.
    bool VisitFirstOnBackBuffer(const std::function<void(StepType)> &action);
    // The same for the main view, or the last of the canvases that are it together. Once that has been drawn, another
    // step draws over it. False also while more canvases may follow.
    bool VisitMainView(const std::function<void(StepType)> &action);
    // The next run would draw it.
    bool IsWaiting(const SceneContext &scene) const;

    // In their order. May be repeated, but for the custom ones.
    void Run();
    // In a frame that goes on, what has run is done with. Whatever the last step is still offered goes over its
    // picture.
    void Retire();
    // After the last run of the frame. A window that nothing was drawn on gets its own colour.
    void Finish();
    // The element "RenderStepList".
    void WriteReport(const utils::XmlDoc &parent) const;

private:
    static constexpr size_t kNone = SIZE_MAX;

    // How a step goes with the post-processing.
    enum class Way {
        Over,  // not at all: it draws over finished pictures, or elsewhere
        Alone, // a picture of its own, for which the stages run
        Open,  // a part of the main view's picture, to which more is added
        Last   // which makes that whole: now the stages run
    };

    bool IsGrowing() const { return part_ == FramePart::Canvases && mainPart_ == part_; }
    bool FillsMainView(const Entry &entry) const;
    Way FindWay(const Entry &entry, const RenderCommand *commands) const;
    const Entry *FindOnBackBuffer() const;
    const Entry *FindMainView() const;
    void Visit(size_t index, const std::function<void(StepType)> &action);
    bool Reopen(SceneContext &scene);

    bool HasLateItems() const;
    bool IsUntouched(const Entry &entry, const RenderTarget &target) const;
    void LayWindow(const Entry *first, bool isMainView);
    void FinishMainView();
    std::optional<RenderCommand> GetCommands(const Entry &entry, const RenderTarget &target) const;
    void RunEntry(size_t index);
    void RunLate(const Entry &entry);

    FramePart part_ = FramePart::World;
    std::optional<FramePart> mainPart_; // the first that draws a scene on the window
    bool isViewOpen_ = false;           // its stages have yet to run
    std::vector<Entry> entries_;
    size_t current_ = kNone;
    size_t retired_ = 0; // so many have been drawn
    bool isRunning_ = false;
    bool isWindowLaid_ = false, wasWindowLaid_ = false; // by this run, and before it
    bool hasShownView_ = false; // in an earlier frame: the first one is complete, as nothing moves yet that would stop
    SceneContext emptyScene_;   // for the steps that were given none
};

} // namespace kivo::render
