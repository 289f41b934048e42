#pragma once

#include "engine/fx/Param.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/render/effect/Technique.h"

#include <array>
#include <atomic>
#include <optional>

namespace kivo::fx {
class Effect;
class Pass;
} // namespace kivo::fx

namespace kivo::render {

class Effect;
class ParamTable;

// The only implementation of ITechnique, so a static_cast is enough to get it. Writes values to the parameters of its
// effect, and sends passes to the device. The parameters keep their values from draw to draw, and are shared with the
// other techniques of the effect.
//
// All functions for drawing are hot paths, for the thread that draws. They use no lock and allocate nothing. They
// search by name only for attached values, and for the tables of other effects.
class EffectTechnique final : public Technique {
public:
    static constexpr uint32_t kStageCount = 16;

    bool IsEffectTechnique() const override { return true; }
    bool GetAnnotationInt(std::string_view name, int32_t &out) const override;
    bool GetAnnotationBool(std::string_view name, bool &out) const override;
    bool GetParamAnnotationInt(std::string_view param, std::string_view name, int32_t &out) const override;
    const IParamTable *GetParamTable() const override { return paramTable_.get(); }
    int32_t GetSamplerParam(uint32_t stage) const override { return stage < kStageCount ? samplerParams_[stage] : -1; }
    bool IsAlphaBlendEnabled() const override { return alphaBlend_; }
    bool IsDepthWriteEnabled() const override { return depthWrite_; }

    // The post-process target in the annotation "RenderTarget", or an empty string.
    const std::string &GetRenderTargetName() const { return renderTargetName_; }
    // True if a parameter's semantic is a transform or the camera position.
    bool UsesTransforms() const { return usesTransforms_; }
    // One bit for each sampler stage that gets its texture from a parameter of the effect, including the engine's
    // textures.
    uint32_t GetBoundStages() const { return boundStages_; }
    // The stages among them with the diffuse map or its separate alpha, which have to repeat in the same way.
    uint32_t GetPictureStages() const { return pictureStages_; }
    // Null without an effect.
    fx::Effect *GetFxEffect() const { return fxEffect_; }

    // --- By semantic, for the values of the engine and of the material. Setters do nothing if there is no such
    // parameter, or if it has the wrong type (numbers or texture)

    // The parameter, or null. Valid as long as the technique has passes.
    fx::Param *GetSlot(ShaderSemantic semantic) const { return bySemantic_[size_t(semantic)]; }
    // Writes only as many bytes as the parameter can hold.
    void SetSlotValue(ShaderSemantic semantic, const void *data, size_t size) { Write(GetSlot(semantic), data, size); }
    void SetSlotFloat(ShaderSemantic semantic, float value) { SetSlotValue(semantic, &value, sizeof value); }
    // Does nothing for null. With a diffuse map, also sets its separate alpha texture, as the parameter "sepAlphaTex".
    void SetSlotTexture(ShaderSemantic semantic, ITexture *texture);
    // Null unbinds.
    void SetSemanticTexture(ShaderSemantic semantic, ITexture *texture);
    void SetSlotResource(ShaderSemantic semantic, std::shared_ptr<rm::KVResource> texture);
    // Sets the parameter "alphaRef", from 0 to 1.
    void SetAlphaRef(float value) { Write(alphaRef_, &value, sizeof value); }
    // Sets the parameter "isAdded", which is 1 for surfaces with additive blending.
    void SetAdded(bool on) {
        const auto value = float(on);
        Write(isAdded_, &value, sizeof value);
    }
    // Sets the parameter "isSolid": 1 for a surface that hides everything behind it, whatever the alpha of its texture.
    // Such surfaces leave no holes in a texture that shows the scene without a background.
    void SetSolid(bool on) {
        const auto value = float(on);
        Write(isSolid_, &value, sizeof value);
    }
    // Sets the parameter "frontWinding", with which shaders recognize the back of a two-sided surface: 1 if the front
    // is clockwise on the screen, -1 if it is counterclockwise, and 0 if only one side is visible, or if the same
    // normals light both sides.
    void SetFrontWinding(float value) { Write(frontWinding_, &value, sizeof value); }
    // Sets the parameter "lightMapOfRecord" to 1 until the next table is applied. Without it, shaders could not
    // distinguish the two forms of LightMapScale.
    void MarkLightMapOfRecord() {
        constexpr float on = 1;
        Write(lightMapOfRecord_, &on, sizeof on);
    }

    // --- Drawing

    // Whether the table is a copy of this effect's table. Tables of other effects are matched by name, which is slow.
    bool IsOwnTable(const IParamTable &table) const;
    // Writes the table's values to the effect, with the attached values.
    void ApplyParamTable(const IParamTable &table);
    // Sets the draw's own textures, by stage, for stages that get no texture from a parameter. Stages past the end of
    // the list are unbound.
    void SetTextures(std::span<ITexture *const> textures);

    // 0 without an effect.
    uint32_t GetPassCount() const { return passCount_; }
    // True if there are passes, and the shaders of all passes compile. Slow.
    bool CanDraw() const;
    // The same, but does not compile anything. Shaders that have not been compiled yet are requested from the loader
    // thread, and assumed to be correct.
    bool CanDrawAsync();
    // True if all shaders have been compiled, or have failed. Any thread. Hot path.
    bool IsCompiled() const { return isCompiled_.load(std::memory_order_relaxed) || AreAllCompiled(); }
    // Asks the loader thread to compile the shaders. It does not if the technique is no longer in use by then. Any
    // thread.
    void RequestShaders();
    // For a draw that may be missing for a moment. Returns true if it should be skipped: as long as the loader thread
    // compiles shaders, and for one more second.
    bool AreShadersPending();
    // Sends shaders, states, and parameters to the device. Returns false if the shaders do not compile, which is logged
    // once. Then nothing may be drawn.
    [[nodiscard]] bool BeginPass(uint32_t index);
    // Replaces BeginPass for another object, directly after a draw with the only pass. Sends only what differs between
    // objects: transforms, color, bones, and ambient cube. If `onlyTransforms`, sends only the transforms.
    void RepeatPass(bool onlyTransforms = false) const;

private:
    friend class TechniqueMgr;
    struct Binding;
    struct Link;

    explicit EffectTechnique(const Identity &identity);
    ~EffectTechnique() override;

    bool Load(const std::string &effectPath, const std::string &techniqueName, const IShaderMacro *macros);
    void InitBindings();
    void BuildSamplerTable();
    // Releases the effect and the textures. After that, the technique draws nothing.
    void Unload();

    bool AreAllCompiled() const;
    static void CompileShaders(Link &link);

    void ApplyOwnTable(const ParamTable &table);
    void ApplyByName(const ParamItem &item, const ParamValue &value);
    void ApplyTexture(uint32_t number, ITexture *texture);
    void BindTexture(fx::Param *param, ITexture *texture);
    void BindSeparateAlpha(std::shared_ptr<rm::KVResource> picture);
    // Parameters without numbers have the size 0.
    static void Write(fx::Param *param, const void *data, size_t size) {
        if (param && data && param->GetSize())
            std::memcpy(param->GetData().get(), data, std::min<size_t>(size, param->GetSize()));
    }

    std::array<fx::Param *, kSemanticCount> bySemantic_{};
    fx::Param *alphaRef_ = nullptr;
    fx::Param *isAdded_ = nullptr;
    fx::Param *isSolid_ = nullptr;
    fx::Param *frontWinding_ = nullptr;
    fx::Param *lightMapOfRecord_ = nullptr;
    fx::Param *separateAlpha_ = nullptr;
    fx::Param *separateAlphaChannel_ = nullptr;
    std::vector<Binding> bindings_;      // from values in the technique's table to parameters of the effect
    std::vector<uint32_t> unsetParams_;  // numbers of parameters that the first material has to set
    std::vector<ITexture *> fallbacks_;  // by parameter number: the texture for a value without one
    std::vector<uint32_t> objectParams_; // numbers of the parameters that RepeatPass sends, the transforms first
    size_t transformParamCount_ = 0;
    const fx::Pass *firstPass_ = nullptr;
    uint32_t passCount_ = 0;
    std::array<int32_t, kStageCount> samplerParams_;
    uint32_t boundStages_ = 0, pictureStages_ = 0;
    bool usesTransforms_ = false;
    bool alphaBlend_ = false;
    bool depthWrite_ = false;

    common::Held<Effect> effect_;
    fx::Effect *fxEffect_ = nullptr; // that of effect_
    uint32_t techniqueIndex_ = 0;    // from 1
    ParamTablePtr paramTable_;
    std::string renderTargetName_;
    mutable std::atomic<bool> isCompiled_ = false;
    std::atomic<bool> areShadersRequested_ = false;
    const std::shared_ptr<Link> link_;
    std::optional<double> pendingSince_; // time of the first draw that had to wait, in ms
    bool isUnloaded_ = false;            // the manager has removed it; guarded by the manager's lock
};

} // namespace kivo::render
