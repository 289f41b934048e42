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
        SceneContext::Handle scene; // empty: it was given none
        std::optional<RenderCommand> commands;
        std::shared_ptr<ICustomStep> custom;

        SceneContext *GetScene() const { return scene ? *scene : nullptr; }
    };

    void Clear();
    void Add(StepType type, TargetId target, SceneContext *scene, const RenderCommand *commands);
    void AddCustom(std::shared_ptr<ICustomStep> step, TargetId target);
    // The last that Add has queued; null after Finish. Good until the next is queued.
    const Entry *GetCurrent() const { return current_ < entries_.size() ? &entries_[current_] : nullptr; }
    // For as long as the action runs, the first step that draws a scene there is the current one. False while there is
    // none. Once that has been drawn the action is left out.
    bool VisitFirstOnBackBuffer(const std::function<void(StepType)> &action);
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

    bool HasLateItems() const;
    bool IsUntouched(const Entry &entry, const RenderTarget &target) const;
    void LayWindow(const Entry *first);
    void AddBackground(const Entry &entry, const RenderTarget &target, RenderCommand &commands) const;
    void RunEntry(size_t index);
    void RunLate(const Entry &entry);

    std::vector<Entry> entries_;
    size_t current_ = kNone;
    size_t retired_ = 0; // so many have been drawn
    bool isRunning_ = false;
    bool isWindowLaid_ = false, wasWindowLaid_ = false; // by this run, and before it
    SceneContext emptyScene_;                           // for the steps that were given none
};

} // namespace kivo::render
