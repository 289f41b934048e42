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

// The only kind of technique: static_cast gets it from an ITechnique. It writes values into its effect's parameters and
// sends passes to the device. The parameters keep their values from draw to draw, and other techniques of the effect
// share them.
//
// Everything for a draw is hot, and for the thread that draws: no lock, no allocation, and no name is looked up but for
// attached values and the tables of other effects.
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

    // The post-process target that the annotation "RenderTarget" names, or the empty text.
    const std::string &GetRenderTargetName() const { return renderTargetName_; }
    // Some parameter has a semantic from World to CameraPosition.
    bool UsesTransforms() const { return usesTransforms_; }
    // A bit for each sampler stage that a parameter of the effect feeds, the engine's textures included.
    uint32_t GetFedStages() const { return fedStages_; }
    // Those of them that show the diffuse map or its separate alpha, and so repeat alike.
    uint32_t GetPictureStages() const { return pictureStages_; }
    // Null without an effect.
    fx::Effect *GetFxEffect() const { return fxEffect_; }

    // --- By semantic, for the engine's values and the material's alike. Without such a parameter, or with one of the
    // other kind (numbers, texture), nothing happens.

    // The parameter, or null. It stays where it is until the technique has no passes any more.
    fx::Param *GetSlot(ShaderSemantic semantic) const { return bySemantic_[size_t(semantic)]; }
    // As much of the bytes as the parameter holds.
    void SetSlotValue(ShaderSemantic semantic, const void *data, size_t size) { Write(GetSlot(semantic), data, size); }
    void SetSlotFloat(ShaderSemantic semantic, float value) { SetSlotValue(semantic, &value, sizeof value); }
    // Null changes nothing. A diffuse map brings its separate alpha picture along, for the parameter "sepAlphaTex".
    void SetSlotTexture(ShaderSemantic semantic, ITexture *texture);
    // Null unbinds.
    void SetSemanticTexture(ShaderSemantic semantic, ITexture *texture);
    void SetSlotResource(ShaderSemantic semantic, std::shared_ptr<rm::KVResource> texture);
    // The parameter "alphaRef", from 0 to 1.
    void SetAlphaRef(float value) { Write(alphaRef_, &value, sizeof value); }
    // The parameter "isAdded": 1 for a surface that is added to what lies behind it.
    void SetAdded(bool on) {
        const auto value = float(on);
        Write(isAdded_, &value, sizeof value);
    }
    // The parameter "isSolid": 1 for a surface that hides what lies behind it, whatever the alpha of its picture. In a
    // texture that shows the scene without a background it has no holes.
    void SetSolid(bool on) {
        const auto value = float(on);
        Write(isSolid_, &value, sizeof value);
    }
    // The parameter "lightMapOfRecord" is 1 until the next table: no shader can tell the two forms of LightMapScale
    // apart by their numbers.
    void MarkLightMapOfRecord() {
        constexpr float on = 1;
        Write(lightMapOfRecord_, &on, sizeof on);
    }

    // --- A draw

    // Whether the table is a copy of this effect's. That of another one is matched by names, which is slow.
    bool IsOwnTable(const IParamTable &table) const;
    // What shows of the table's values.
    void ApplyParamTable(const IParamTable &table);
    // The draw's own textures, by stage, for the stages that no parameter feeds. Those behind the list are unbound.
    void SetTextures(std::span<ITexture *const> textures);

    // 0 without an effect.
    uint32_t GetPassCount() const { return passCount_; }
    // Whether it has passes, and the shaders of all of them compile. Not hot.
    bool CanDraw() const;
    // The same without compiling anything: what the loader thread has yet to compile is asked for, and hoped for.
    bool MayDraw();
    // Whether a draw would find its shaders ready, or refused. Any thread; hot.
    bool IsCompiled() const { return isCompiled_.load(std::memory_order_relaxed) || AreAllCompiled(); }
    // Any thread. The loader thread compiles them, if somebody still holds the technique when it comes to that.
    void RequestShaders();
    // For a draw that the player can do without for a moment: whether it had better wait. It does while the loader
    // thread compiles shaders, and a second longer.
    bool AwaitShaders();
    // Sends shaders, states and parameters to the device. False when the shaders do not compile, which is in the log
    // once: nothing may be drawn then.
    [[nodiscard]] bool BeginPass(uint32_t index);
    // In place of that, for another object right after a draw with the only pass: sends what an object has of its own,
    // which is its place, its colour, its bones and its ambient cube; or its place alone.
    void RepeatPass(bool onlyPlace = false) const;

private:
    friend class TechniqueMgr;
    struct Binding;
    struct Link;

    explicit EffectTechnique(const Identity &identity);
    ~EffectTechnique() override;

    bool Load(const std::string &effectPath, const std::string &techniqueName, const IShaderMacro *macros);
    void InitBindings();
    void BuildSamplerTable();
    // Lets go of the effect and the textures. What is left draws nothing.
    void Unload();

    bool AreAllCompiled() const;
    static void CompileShaders(Link &link);

    void ApplyOwnTable(const ParamTable &table);
    void ApplyByName(const ParamItem &item, const ParamValue &value);
    void ApplyTexture(uint32_t number, ITexture *texture);
    void BindTexture(fx::Param *param, ITexture *texture);
    void BindSeparateAlpha(std::shared_ptr<rm::KVResource> picture);
    // A parameter that holds no numbers has the size 0.
    static void Write(fx::Param *param, const void *data, size_t size) {
        if (param && data && param->GetSize())
            std::memcpy(param->GetData().get(), data, std::min<size_t>(size, param->GetSize()));
    }

    std::array<fx::Param *, kSemanticCount> bySemantic_{};
    fx::Param *alphaRef_ = nullptr;
    fx::Param *isAdded_ = nullptr;
    fx::Param *isSolid_ = nullptr;
    fx::Param *lightMapOfRecord_ = nullptr;
    fx::Param *separateAlpha_ = nullptr;
    fx::Param *separateAlphaChannel_ = nullptr;
    std::vector<Binding> bindings_;      // from the values of the own table to the effect's parameters
    std::vector<uint32_t> unfed_;        // numbers of parameters that only a material can give a value, until one has
    std::vector<ITexture *> fallbacks_;  // by parameter number: what a value without a texture shows
    std::vector<uint32_t> objectParams_; // the numbers of those that RepeatPass sends, those of the place first
    size_t placeParamCount_ = 0;
    const fx::Pass *firstPass_ = nullptr;
    uint32_t passCount_ = 0;
    std::array<int32_t, kStageCount> samplerParams_;
    uint32_t fedStages_ = 0, pictureStages_ = 0;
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
    std::optional<double> awaitedSince_; // the time of the first draw that has waited, in ms
    bool isUnloaded_ = false;            // the manager has let go of it; under the manager's lock
};

} // namespace kivo::render
