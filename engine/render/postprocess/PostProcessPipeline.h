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

// Turns the main view's picture into the window's. While it is active the view is drawn into the target "Redirect";
// the stages that are ready then hand the picture on, in the order of common\pipeline\pipeline.xml, and the last one
// writes the back buffer. Otherwise it costs a frame nothing. docs/post-processing.md tells the file. Main thread.
class PostProcessPipeline {
public:
    static PostProcessPipeline &Instance();

    // --- Its life

    // In place of all that there was. False, with the reason in the log, when the file can't be read; then there are
    // no stages.
    bool LoadConfig();
    // Those of its stages are read anew when a stage is loaded next.
    void ForgetEffects() const;
    // Makes the targets, unless they are there or nobody needs them yet. False when no scene could be drawn into them.
    bool Build();
    // For the loss of the device; Build follows.
    void ReleaseTargets();
    // Stages and targets. Lent targets are forgotten.
    void ReleaseAll();
    // And its switches, at the renderer's end.
    void Shutdown();

    // --- Its switches

    // While it is off no stage runs. Their own switches stay, and may be set.
    bool Enable(bool on);
    // Scenes are drawn at this share of their size, whether stages run or not.
    bool SetRenderRate(float rate);
    float GetRenderRate() const { return rate_; }
    // Scenes are drawn into "Redirect" even while nothing else asks for that.
    void SetRedirectBackbuffer(bool on) { redirectBackbuffer_ = on; }
    // What is drawn after the stages is tested against the scene's depth.
    void SetRestoreSceneDepth(bool on) { restoreSceneDepth_ = on; }
    bool IsActive() const;

    // --- Stages and targets by their names. What is found is good until the next LoadConfig or RemoveTarget

    // Loads it.
    PipelineStage *FindStage(std::string_view id) const;
    // The stage "area_blur", if it is of that class.
    AreaBlur *FindAreaBlur() const;
    // A stage is active while both of its switches, 0 and 1, are on.
    void SetStageActive(std::string_view id, bool active, int32_t index);
    void OverrideStage(std::string_view id, StageOverride by, std::optional<bool> on);
    bool IsStageActive(std::string_view id) const;
    bool IsStageSupported(std::string_view id) const;

    PipelineTargetDesc *FindTarget(std::string_view name) { return targets_.Find(name); }
    // Stages may draw into it and read its texture. It stays its owner's, who calls ForgetTarget before it goes.
    void AddTarget(std::string_view name, RenderTarget &lent);
    void ForgetTarget(const RenderTarget &lent);
    // False for a built-in one, and unless it has exactly one user.
    bool RemoveTarget(std::string_view name);
    // Null while there are no targets. RenderTarget::SetDepthTexture draws against it.
    ITexture *GetSceneDepthTexture() const { return targets_.GetSceneDepth(); }
    RenderTarget *GetSmoothMask(PipelineTargetDesc &mask, const RenderTarget *view) {
        return targets_.GetSmoothMask(mask, view);
    }

    // --- A main view

    // First of all: settles which stages run, for without any the view goes straight to the window. Leaves any target
    // bound.
    void PrepareFrame();
    // In place of the back buffer, and cleared as RenderTarget::ClearOnce does it, to the back buffer's colour if none
    // is given. False while it is not active.
    bool BindRedirect(const math3d::Color32 *background, bool isForPart = false);
    // Active or not, without multisampling, and only its colours are cleared. False while there are no targets.
    bool BindRedirectForced(const math3d::Color32 *background, bool isForPart = false);
    bool CanDraw();
    // The view's picture once more, when the stages have read it: whoever draws on in it begins with what is there.
    // False when there is none.
    bool BindPicture();
    // Joins the samples of the view so far, into the textures of "Redirect" and the scene's depth. False when it has
    // only one for each pixel.
    bool ResolveRedirect();
    // After the step, if one of the two has bound its target; leaves the back buffer bound. True when it has run the
    // step's RenderAfterPostProcess.
    bool Render(const RenderStep &step, const StepView &view);
    // What is laid over the finished picture without depths of its own is hidden by the view all the same: the window
    // gets its depths. Leaves any target bound. Does nothing when it has them.
    void ShowSceneDepth();
    // Somebody has cleared the window's depths, so they are not the view's.
    void ForgetSceneDepth() { owesSceneDepth_ = false; }
    // At the frame's end.
    void ClearTargetContexts();

private:
    // A stage's part in one run.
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
    std::vector<PipelineStage *> on_;  // in the same order
    std::vector<PipelineStage *> due_; // what the view is drawn with: those of them that need not wait for shaders
    // Between targets, and to the back buffer: two, so that neither has to rewrite its quad in each frame.
    std::unique_ptr<PipelineStage> copyStage_, showStage_;
    std::unique_ptr<PipelineStage> depthStage_; // from the first use on

    bool enabled_ = true;
    bool redirectBackbuffer_ = false;
    bool restoreSceneDepth_ = false;
    float rate_ = 1;

    bool built_ = false;                  // the targets follow the stages
    bool prepared_ = false;               // nothing has changed since PrepareStages
    RenderTarget *sceneTarget_ = nullptr; // from its binding until Render
    bool owesSceneDepth_ = false;         // the window shows the view's picture, without its depths
    std::vector<Link> chain_;
};

} // namespace kivo::render
