#pragma once

#include "engine/math3d/Color.h"
#include "engine/math3d/Rect.h"
#include "engine/render/target/IRenderTarget.h"

#include <string_view>

namespace kivo::render {

class IMaterial;
class ITexture;
class RenderStep;
class RenderTarget;
class SceneContext;
struct StepView;

// A target that the pipeline's configuration names.
struct PostProcessTarget {
    RenderTarget *target = nullptr;
    RenderTarget *source = nullptr; // multisampled: what is drawn into, and copied to the target
    SceneContext *scene = nullptr;  // takes the draws whose techniques name the target
    int32_t useCount = 0;           // active stages that read it
};

// The stages that turn the main view's picture into the window's, as the renderer takes them through its life and its
// frames. There are no stages yet, so it is never active.
class PostProcessPipeline {
public:
    static PostProcessPipeline &Instance() {
        static PostProcessPipeline pipeline;
        return pipeline;
    }

    // Scenes are drawn into the target "Redirect" even while no stage is active.
    void SetRedirectBackbuffer(bool on) { redirect_ = on; }
    bool IsRedirectBackbuffer() const { return redirect_; }
    bool LoadConfig() { return true; }
    void MarkForRebuild() {}
    void OnDeviceLost() {}
    void OnDeviceReset() {}
    void ReleaseAll() {}

    bool Enable(bool) { return true; }
    bool IsActive() const { return false; }
    // A stage runs while both of its switches, 0 and 1, are on.
    void SetStageActive(std::string_view /*stage*/, bool /*on*/, int32_t /*index*/) {}
    bool IsStageSupported(std::string_view /*stage*/) const { return false; }
    IMaterial *GetStageMaterial(std::string_view /*stage*/, int32_t /*command*/) const { return nullptr; }
    void AddBlurArea(const math3d::IntRect &) {}
    void ClearBlurAreas() {}
    void SetDrawWithSceneDepth(bool) {}
    bool InsertTarget(std::string_view /*name*/, TargetId) { return false; }
    bool RemoveTarget(std::string_view /*name*/) { return false; }
    PostProcessTarget *FindTarget(std::string_view /*name*/) const { return nullptr; }
    ITexture *GetSceneDepthTexture() const { return nullptr; }

    void BeginFrame() {}
    // In place of the back buffer, cleared once a frame: to this colour, if there is one.
    void BindSceneTarget(const math3d::Color32 * /*background*/) {}
    // After a step on the back buffer. True when it has run the step's RenderAfterPostProcess, between its stages.
    bool Run(const RenderStep &, const StepView &) { return false; }
    void ClearTargetContexts() {}

private:
    bool redirect_ = false;
};

} // namespace kivo::render
