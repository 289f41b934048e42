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
    // Names of pipeline targets, or "[StageInput]" and "[StageOutput]". A texture can also be "[SceneDepthTexture]".
    std::string targetName;
    std::array<std::string, StageGeometry::kTextureSlots> textureNames;
    MaterialPtr material;
    std::string materialFile, technique; // what Load creates the material from
    bool rtNeedClear = true;

    std::unique_ptr<StageGeometry> geometry; // has the textures of the next run; null: draws nothing
    RenderTarget *target = nullptr;          // for the next run
    TextureSize smallestTexture;
};

// A few draws over the whole picture that together make one effect. Derived classes only add the values that their
// shaders need, or a geometry. Must be destroyed before the renderer ends. Main thread only.
class PipelineStage {
public:
    virtual ~PipelineStage() = default;

    // --- Call one of these, once

    // Reads the stage from its element in the pipeline file. Does not load its shaders: Load does.
    virtual void Init(const utils::XmlDoc &element);
    // Makes a stage that copies its input to its output.
    bool InitAsCopy();
    // Makes a stage that copies the scene's depth to the depth buffer of its output.
    bool InitAsDepthCopy();
    // Makes a stage that blurs texture 0 into target 1, and texture 1 back into target 0. The targets must outlive the
    // stage. It works without the pipeline: call RunCommands.
    bool InitEsmBlur(RenderTarget &target0, RenderTarget &target1, ITexture &texture0, ITexture &texture1);

    // Call before everything below. The first call loads the materials, so a game does not pay for stages that it never
    // uses. If a technique cannot be loaded, logs a warning and returns false: the stage then counts as missing.
    bool Load();
    // Invalidates the stage's effects, so that a new pipeline reads them again. This stage keeps what it has loaded.
    void InvalidateEffects() const;

    const std::string &GetId() const { return id_; }
    bool IsSupported();
    // The format in which the stage needs the scene. 0: any.
    image::PixelFormat GetInputFormat() const { return inputFormat_; }
    int32_t GetCommandCount() const { return int32_t(commands_.size()); }
    // Null if the command does not exist or has no material.
    IMaterial *GetMaterial(int32_t command) const;
    bool Reads(std::string_view targetName) const;
    // True if this stage reads a target that `other` writes, before it writes to that target itself.
    bool BeginsWith(const PipelineStage &other) const;
    // If false, the next stage gets the same input as this one.
    bool WritesOutput() const;
    bool ReadsOutput() const;

    // Sets switch 0 or 1. The stage is ready while both are on. False for another index, and if the stage is not
    // supported. Calls Load itself, but only to switch on.
    bool SetActive(bool active, int32_t index);
    // Overrides switch 1, or ends the override with an empty `on`. SetActive for switch 1 ends the scene's override.
    void Override(StageOverride by, std::optional<bool> on);
    // Called by the pipeline when the stage goes on or off, for whatever reason. Also switches what the stage needs
    // from other systems.
    void SetOn(bool on);
    bool IsReady() const { return supported_ && switches_[0] && byEffects_.value_or(byScene_.value_or(switches_[1])); }

    // Call after a change of the pipeline or the window.
    void Prepare();
    // Call before each run. False while the shaders are being compiled, because frames are drawn without the stage
    // until then, and if they cannot be compiled.
    bool CanRun();
    // Sets the targets for one run. A null output is the back buffer. False if the stage cannot or need not run.
    virtual bool BindStageTargets(const PipelineTargetDesc &input, const PipelineTargetDesc *output);
    virtual void RunCommands();
    // Releases the references to the pipeline's textures.
    void ReleaseStageTargets();

protected:
    virtual void ReadParameters(const utils::XmlDoc &) {}
    // For commands of the kind DrawGeometry.
    virtual std::unique_ptr<StageGeometry> CreateGeometry() const { return nullptr; }
    virtual void DrawGeometry(PipelineCommandDesc &) {}
    // Switch what the stage needs from other systems. Called once each time that the stage goes on or off.
    virtual void Activate() {}
    virtual void Deactivate() {}
    // Sets the initial parameters. Called each time that the stage is switched and is ready afterwards. While a scene
    // has switched it on, this happens only once, so that the scene's values stay.
    virtual void SetDefaults() {}
    // Sets the parameters that depend on the window's size. Called at the same times, and when that size has changed.
    virtual void SetOffsets(float /*width*/, float /*height*/) {}
    // If true, the stage does not run while nothing has been drawn into the container.
    virtual bool NeedsContents(const PipelineTargetDesc & /*container*/) const { return true; }

    // Does nothing if the command or the parameter does not exist.
    void SetParam(int32_t command, const char *name, std::span<const float> values);
    void SetParam(int32_t command, const char *name, std::initializer_list<float> values) {
        SetParam(command, name, std::span(values));
    }
    // False if the command has no target.
    static bool BindTarget(const PipelineCommandDesc &command);
    // Draws these parts of the picture into the bound target.
    void DrawParts(PipelineCommandDesc &command, std::span<const math3d::Rect> parts) const;

private:
    bool CanSwitch(bool on) { return (!on || Load()) && supported_; }
    void OnSwitched();
    void ReadCommand(const utils::XmlDoc &element, uint32_t &slot);
    bool LoadMaterials();
    bool CheckSupport(auto canDraw);
    void CreateGeometries();
    void FitToWindow();
    bool AreTargetsReady();
    void SetTexture(PipelineCommandDesc &command, uint32_t slot, ITexture *texture);
    void DrawQuad(PipelineCommandDesc &command) const;

    std::string id_;
    std::vector<PipelineCommandDesc> commands_;
    image::PixelFormat inputFormat_;
    std::array<bool, 2> switches_{};
    std::optional<bool> byScene_, byEffects_; // override switch 1
    std::optional<bool> loaded_;              // result of Load
    bool supported_ = false;                  // a guess until isTested_
    bool isTested_ = false;                   // supported_ was checked with compiled shaders
    bool isOn_ = false;                       // set by SetOn
    bool inPipeline_ = true;                  // uses the pipeline's targets, which follow dynamic resolution
    bool missingReported_ = false;            // a missing target was logged since Prepare
    TextureSize window_;                      // size at the last SetOffsets
};

} // namespace kivo::render
