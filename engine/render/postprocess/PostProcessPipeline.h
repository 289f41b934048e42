#pragma once

#include "engine/render/postprocess/PipelineTargets.h"

#include <vector>

namespace kivo::render {

class AreaBlur;
class PipelineStage;
class RenderCommand;
class RenderStep;
enum class StageOverride;
struct StepView;

// Applies the post-process stages to the main view. While the pipeline is active, the view is drawn into the target
// "Redirect". The stages that are ready then process the picture in the order of common\pipeline\pipeline.xml, and the
// last one draws to the back buffer. While inactive, the pipeline costs nothing. docs/post-processing.md describes the
// file. Main thread only.
class PostProcessPipeline {
public:
    static PostProcessPipeline &Instance();

    // --- Creation and release

    // Replaces everything that was loaded before. If the file cannot be read, logs the reason and returns false. There
    // are no stages then.
    bool LoadConfig();
    // Invalidates the effects of all stages, so that they are read again when a stage is loaded next.
    void InvalidateEffects() const;
    // Creates the targets, unless they exist or are not needed yet. False if the scene cannot be drawn into them.
    bool Build();
    // Call when the device is lost. Call Build afterwards.
    void ReleaseTargets();
    // Releases stages and targets. External targets are only removed from the list.
    void ReleaseAll();
    // Call when the renderer ends. Also resets the switches.
    void Shutdown();

    // --- Switches

    // While off, no stage runs. The switches of the stages keep their values, and can still be changed.
    bool Enable(bool on);
    // Scenes are drawn at their size times `rate`, whether stages run or not.
    bool SetRenderRate(float rate);
    float GetRenderRate() const { return rate_; }
    // If on, scenes are drawn into "Redirect" even if nothing else requires it.
    void SetRedirectBackbuffer(bool on) { redirectBackbuffer_ = on; }
    // If on, what is drawn after the stages is tested against the scene's depth.
    void SetRestoreSceneDepth(bool on) { restoreSceneDepth_ = on; }
    bool IsActive() const;

    // --- Stages and targets by name. The pointers are valid until the next LoadConfig or RemoveTarget

    // Also loads the stage. Null if there is no such stage, or if it cannot be loaded.
    PipelineStage *FindStage(std::string_view id) const;
    // Returns the stage "area_blur". Null if it is of another class.
    AreaBlur *FindAreaBlur() const;
    // A stage is active while both of its switches, 0 and 1, are on.
    void SetStageActive(std::string_view id, bool active, int32_t index);
    void OverrideStage(std::string_view id, StageOverride by, std::optional<bool> on);
    bool IsStageActive(std::string_view id) const;
    bool IsStageSupported(std::string_view id) const;

    PipelineTargetDesc *FindTarget(std::string_view name) { return targets_.Find(name); }
    // Lets stages draw into a target of another owner, and read its texture. The owner must call RemoveExternalTarget
    // before releasing it.
    void AddTarget(std::string_view name, RenderTarget &target);
    void RemoveExternalTarget(const RenderTarget &target);
    // False if the target is built in, or does not have exactly one user.
    bool RemoveTarget(std::string_view name);
    // Null while there are no targets. To test draws against it, pass it to RenderTarget::SetDepthTexture.
    ITexture *GetSceneDepthTexture() const { return targets_.GetSceneDepth(); }
    RenderTarget *GetSmoothMask(PipelineTargetDesc &mask, const RenderTarget *view) {
        return targets_.GetSmoothMask(mask, view);
    }

    // --- Drawing a main view

    // Call this first. Decides which stages run, because without any the view is drawn directly to the window. Any
    // target may be bound afterwards.
    void PrepareFrame();
    // Binds "Redirect" in place of the back buffer, and clears it like RenderTarget::ClearOnce. The default color is
    // that of the back buffer. False while the pipeline is inactive.
    bool BindRedirect(const math3d::Color32 *background, bool isForPart = false);
    // Does the same even while the pipeline is inactive, but without multisampling, and clears only colors. False if
    // there are no targets.
    bool BindRedirectForced(const math3d::Color32 *background, bool isForPart = false);
    bool CanDraw();
    // Binds the view's picture again after the stages have read it, to draw more over it. False if there is none.
    bool BindPicture();
    // Resolves what has been drawn of a multisampled view into the textures of "Redirect" and of the scene's depth.
    // False if the view is not multisampled.
    bool ResolveRedirect();
    // Runs the stages. Call after the render step, if BindRedirect or BindRedirectForced was called for it. Leaves the
    // back buffer bound. True if it has called the step's RenderAfterPostProcess.
    bool Render(const RenderStep &step, const StepView &view);
    // Copies the view's depth to the window, unless that has been done. So the view still hides objects that are drawn
    // over the finished picture without clearing the depth. Any target may be bound afterwards.
    void CopySceneDepthToWindow();
    // Call after clearing the window's depth, so that CopySceneDepthToWindow does not overwrite it.
    void CancelSceneDepthCopy() { isSceneDepthCopyPending_ = false; }
    // Call at the end of a frame.
    void ClearTargetContexts();

private:
    // A stage in the current run.
    struct Link {
        PipelineStage *stage;
        const PipelineTargetDesc *input;
    };

    PostProcessPipeline();
    ~PostProcessPipeline() = delete; // lives as long as the process

    bool ParseConfig();
    void SwitchStages(std::string_view id, auto change);
    void UpdateStages();
    void UpdateTargets();
    void ReleaseStageTargets();
    void PrepareStages();
    void PrepareGradingMask();
    void ChooseStages();
    bool IsNeededFor(const std::vector<PipelineStage *> &stages) const;
    bool MakeTargets();
    bool HasTargets();
    std::array<PipelineStage *, 2> GetCopyStages();

    void RenderContainers(const SceneContext &mainView, const RenderCommand &part);
    const PipelineTargetDesc *RunStages(const PipelineTargetDesc &scene, bool mayFinish);
    const PipelineTargetDesc &RenderWithSceneDepth(const PipelineTargetDesc &picture, const RenderStep &step,
                                                   const StepView &view);

    PipelineTargets targets_;
    std::vector<std::unique_ptr<PipelineStage>> stages_;
    std::vector<PipelineStage *> on_;  // the stages that are on, in the same order
    std::vector<PipelineStage *> due_; // the stages that run in this frame: on, and not waiting for shaders
    // Copy between targets, and to the back buffer. Two stages, so that neither has to change its quad in each frame.
    std::unique_ptr<PipelineStage> copyStage_, showStage_;
    std::unique_ptr<PipelineStage> depthStage_; // created at first use

    bool enabled_ = true;
    bool redirectBackbuffer_ = false;
    bool restoreSceneDepth_ = false;
    float rate_ = 1;

    bool built_ = false;                   // targets are created and released as stages need them
    bool prepared_ = false;                // nothing has changed since PrepareStages
    RenderTarget *sceneTarget_ = nullptr;  // set from BindRedirect until Render
    bool isSceneDepthCopyPending_ = false; // the window has the view's picture, but not its depth
    std::vector<Link> chain_;
};

} // namespace kivo::render
