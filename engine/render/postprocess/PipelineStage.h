#pragma once

#include "engine/render/material/IMaterial.h"
#include "engine/render/postprocess/StageGeometry.h"

#include <array>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::render {

class RenderTarget;
enum class StageOverride;
struct PipelineTargetDesc;

enum class PipelineCommandKind : int32_t {
    DrawQuad,    // over the whole target, in pixels
    DrawQuadVP,  // the same in clip space
    DrawGeometry // whatever the stage's class draws
};

// One draw of a stage.
struct PipelineCommandDesc {
    PipelineCommandKind kind = PipelineCommandKind::DrawQuad;
    // Of the pipeline's targets, or "[StageInput]" and "[StageOutput]"; a texture's also "[SceneDepthTexture]".
    std::string targetName;
    std::array<std::string, StageGeometry::kTextureSlots> textureNames;
    MaterialPtr material;
    std::string materialFile, technique; // from which it comes, while the stage is not loaded
    bool rtNeedClear = true;

    std::unique_ptr<StageGeometry> geometry; // with the textures of the next run; null: it draws nothing
    RenderTarget *target = nullptr;          // of the next run
    TextureSize smallestTexture;
};

// A few draws over the whole picture that together make one effect. Its classes only add the numbers that their
// shaders need, or a geometry. To be destroyed before the renderer ends. Main thread.
class PipelineStage {
public:
    virtual ~PipelineStage() = default;

    // --- One of these, once

    // From its element of the pipeline's file. Its shaders wait for Load.
    virtual void Init(const utils::XmlDoc &element);
    // Its input to its output.
    bool InitAsCopy();
    // The scene's depth to that of its output.
    bool InitAsDepthCopy();
    // Blurs texture 0 into target 1, and texture 1 back into target 0. The targets are borrowed; it needs neither the
    // pipeline nor anything but RunCommands.
    bool InitEsmBlur(RenderTarget &target0, RenderTarget &target1, ITexture &texture0, ITexture &texture1);

    // To be called before all that follows, for a game need not pay for the stages that it never asks for; the first
    // call does the work. False, with a line in the log, when a technique can't be had: then there is no such stage.
    bool Load();
    // For a pipeline that reads them again. This stage keeps what it has loaded.
    void ForgetEffects() const;

    const std::string &GetId() const { return id_; }
    bool IsSupported();
    // What it wants the scene drawn in; 0: anything.
    image::PixelFormat GetInputFormat() const { return inputFormat_; }
    int32_t GetCommandCount() const { return int32_t(commands_.size()); }
    // Null for a command that there is not, or that has none.
    IMaterial *GetMaterial(int32_t command) const;
    bool Reads(std::string_view targetName) const;
    // Whether it reads a target of the pipeline as the other has left it.
    bool BeginsWith(const PipelineStage &other) const;
    // Otherwise the next stage gets the picture that this one got.
    bool WritesOutput() const;
    bool ReadsOutput() const;

    // It is ready while both switches, 0 and 1, are on. False for another switch, and when it is not supported. Needs
    // no Load, and does it only to switch it on.
    bool SetActive(bool active, int32_t index);
    // In place of switch 1. Setting that ends what the scene has said.
    void Override(StageOverride by, std::optional<bool> on);
    // Its pipeline says it, whatever has switched the stage: while it is on, so is what it needs of others.
    void SetOn(bool on);
    bool IsReady() const { return supported_ && switches_[0] && byEffects_.value_or(byScene_.value_or(switches_[1])); }

    // After a change of the pipeline or the window.
    void Prepare();
    // For one run, before the two below: false while its shaders are being compiled, which no frame waits for that can
    // do without the stage, and when they can't be.
    bool CanRun();
    // For one run; no output is the back buffer. False when it can't or need not run.
    virtual bool BindStageTargets(const PipelineTargetDesc &input, const PipelineTargetDesc *output);
    virtual void RunCommands();
    // Lets go of the pipeline's textures.
    void ReleaseStageTargets();

protected:
    virtual void ReadParameters(const utils::XmlDoc &) {}
    // For a command of the kind DrawGeometry.
    virtual std::unique_ptr<StageGeometry> CreateGeometry() const { return nullptr; }
    virtual void DrawGeometry(PipelineCommandDesc &) {}
    // For what others have to do for it, once each time that it comes on or goes off.
    virtual void Activate() {}
    virtual void Deactivate() {}
    // The numbers with which it begins. Each time that it is switched and then ready, but never over those of a scene.
    virtual void SetDefaults() {}
    // Then, and when the window has another size: the parameters that depend on it.
    virtual void SetOffsets(float /*width*/, float /*height*/) {}
    // A container that nothing was drawn into keeps the stages that read it from running.
    virtual bool NeedsContents(const PipelineTargetDesc & /*container*/) const { return true; }

    // Nothing happens for a command or a parameter that there is not.
    void SetParam(int32_t command, const char *name, std::span<const float> values);
    void SetParam(int32_t command, const char *name, std::initializer_list<float> values) {
        SetParam(command, name, std::span(values));
    }
    // False when the command has no target.
    static bool BindTarget(const PipelineCommandDesc &command);
    // Those parts of the picture, into the target that is bound.
    void DrawParts(PipelineCommandDesc &command, std::span<const math3d::Rect> parts) const;

private:
    bool CanSwitch(bool on) { return (!on || Load()) && supported_; }
    void OnSwitched();
    void ReadCommand(const utils::XmlDoc &element, uint32_t &slot);
    bool LoadMaterials();
    bool CheckSupport(auto canDraw);
    void CreateGeometries();
    void FitToWindow();
    bool AreTargetsFit();
    void SetTexture(PipelineCommandDesc &command, uint32_t slot, ITexture *texture);
    void DrawQuad(PipelineCommandDesc &command) const;

    std::string id_;
    std::vector<PipelineCommandDesc> commands_;
    image::PixelFormat inputFormat_;
    std::array<bool, 2> switches_{};
    std::optional<bool> byScene_, byEffects_; // in place of switch 1
    std::optional<bool> loaded_;              // as Load has answered
    bool supported_ = false;                  // as far as that is known before its shaders are compiled
    bool isTested_ = false;                   // and they are
    bool isOn_ = false;                       // as SetOn has said
    bool inPipeline_ = true;                  // its targets are the pipeline's, and follow dynamic resolution
    bool missingReported_ = false;            // since Prepare
    TextureSize window_;                      // that SetOffsets was given
};

} // namespace kivo::render
