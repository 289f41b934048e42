#pragma once

#include "engine/render/pipeline/RenderStep.h"

namespace kivo::render {

// Draws a view of the world: its layers, with the extended techniques between them.
class SceneForwardPipeline final : public RenderStep {
public:
    void RenderDepends(const StepView &view) const override;
    void Render(const StepView &view) const override;
    void RenderAfterPostProcess(const StepView &view) const override;
    void RenderLabels(const StepView &view) const override;
};

} // namespace kivo::render
