#pragma once

#include "engine/render/IRenderer.h"
#include "engine/render/pipeline/SceneContext.h"
#include "engine/render/target/RenderCommand.h"

#include <functional>

namespace kivo::render {

class RenderStep;
class RenderTarget;

// The steps of one frame, from their queueing to their run. Targets are known by their ids and scenes by handles, so
// either may go in between. Main thread.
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
    // The last that Add has queued; null after Run. Good until the next is queued.
    const Entry *GetCurrent() const { return current_ < entries_.size() ? &entries_[current_] : nullptr; }
    // For as long as the action runs, the first step that draws a scene there is the current one.
    void VisitFirstOnBackBuffer(const std::function<void(StepType)> &action);

    // In their order. They stay for another run, but for the custom ones.
    void Run();
    // The element "RenderStepList".
    void WriteReport(const utils::XmlDoc &parent) const;

private:
    static constexpr size_t kNone = SIZE_MAX;

    bool IsBackBufferClearedByStep() const;
    void RunEntry(size_t index);

    std::vector<Entry> entries_;
    size_t current_ = kNone;
    SceneContext emptyScene_; // for the steps that were given none
};

} // namespace kivo::render
