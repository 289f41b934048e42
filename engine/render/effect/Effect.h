#pragma once

#include "engine/loading/SharedObject.h"
#include "engine/render/effect/IEffect.h"
#include "engine/render/effect/IShaderMacro.h"
#include "engine/render/effect/ParamTable.h"

namespace kivo::fx {
class Annotation;
class DefineMap;
} // namespace kivo::fx

namespace kivo::render {

// The annotations of this parameter describe the whole effect.
inline constexpr const char *kGlobalParameter = "GlobalParameter";

// Identifies a variant of an effect in the files of the cache. Two variants may have the same key.
struct EffectKey {
    uint32_t pathHash = 0;
    uint32_t macroId = 0;
    auto operator<=>(const EffectKey &) const = default;
};

// A compiled effect with a table of its parameters. Its resource name is its file. Created and destroyed by EffectMgr.
class Effect final : public IEffect, public SharedObject {
public:
    void Release() override;
    const char *GetDescription() const override;
    uint32_t GetTechniqueCount() const override;
    const char *GetTechniqueName(uint32_t index) const override;
    const char *GetTechniqueAnnotation(uint32_t index, std::string_view name) const override;
    const std::shared_ptr<fx::Effect> &GetFxEffect() const override { return fxEffect_; }

    EffectKey GetKey() const { return {GetNameKey(), macroId_}; }
    // The macros with which the effect was requested, as text and as a set. The set does not contain the extra macros.
    const std::string &GetMacroText() const { return macroText_; }
    const IShaderMacro &GetMacros() const { return *macros_; }
    // Increases with each new effect.
    uint32_t GetNumber() const { return number_; }
    // The owner table, which also has the engine's parameters.
    const ParamTable &GetParamTable() const { return *paramTable_; }
    // The annotations of kGlobalParameter. May be null.
    const fx::Annotation *GetGlobalAnnotations() const;

private:
    friend class EffectMgr;

    Effect(const std::string &path, const IShaderMacro *macros);
    ~Effect() override;

    bool Compile(std::string_view source, const fx::DefineMap &defines);
    void BuildParamTable();
    // Releases everything that is on the device.
    void Unload();

    const uint32_t macroId_;
    const std::string macroText_;
    const ShaderMacroPtr macros_;
    const uint32_t number_;
    std::shared_ptr<fx::Effect> fxEffect_;
    const common::Held<ParamTable> paramTable_;
};

} // namespace kivo::render
