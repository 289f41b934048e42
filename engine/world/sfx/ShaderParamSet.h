#pragma once

#include "engine/render/resource/ITexture.h"
#include "engine/world/sfx/data/SfxShaderComponent.h"

#include <optional>

namespace kivo::render {
class IMaterialGroup;
class IParamTable;
class ParamValue;
} // namespace kivo::render

namespace kivo::world {

class ISfxBase;

// The shader parameters and macros that a record sets. Apply functions write their values at a given time, usually the
// effect's LifeFraction(). Textures, and keyed colors, floats and bools are supported. Vectors are too, but not by
// ApplyToLayer. Main thread only; the Apply functions are on the hot path.
class ShaderParamSet {
public:
    // Loads the component's textures. The component belongs to a record, and must outlive this.
    void Init(const SfxShaderComponent &component);
    void Clear();
    bool IsEmpty() const { return uniforms_.empty() && macros_.empty(); }
    bool IsAnimated() const { return isAnimated_; }

    // Sets the values on the effect layer of a model's materials. The layer's alpha is the uniform "AlphaMtl" times
    // `alphaFactor`. Rebuilds the techniques only if a macro has changed since the last call for the same materials.
    void ApplyToLayer(double time, render::IMaterialGroup &materials, float alphaFactor);
    // Call after the layer has been reset, so that ApplyToLayer sets the macros again.
    void InvalidateLayers() { macroStates_.clear(); }
    void ApplyToMaterial(double time, render::IParamTable &table) const;
    // Attaches the values as overrides, and leaves the table's own values alone.
    void OverrideMaterial(double time, render::IParamTable &table) const;
    // Both do nothing without the uniform "AlphaMtl".
    void ApplyAlphaToSfx(double time, ISfxBase &effect) const;
    void ResetSfxAlpha(ISfxBase &effect) const;

    // Uses the first uniform of that name that has float keys.
    std::optional<float> FloatAt(std::string_view name, double time) const;
    const Variable *FindParam(std::string_view name) const;
    render::ITexture *FindTexture(std::string_view name) const;

private:
    struct MacroState {
        const render::IMaterialGroup *materials; // only compared, never dereferenced
        std::vector<bool> values;
    };

    bool SetValue(size_t index, double time, render::ParamValue value) const;
    void ApplyMacros(double time, render::IMaterialGroup &materials);

    std::span<const Variable> uniforms_, macros_;
    std::vector<render::TexturePtr> textures_; // parallel to uniforms_; null if not a texture
    const Variable *alpha_ = nullptr;
    std::vector<MacroState> macroStates_;
    bool isAnimated_ = false;
};

} // namespace kivo::world
