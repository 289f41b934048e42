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

// Sets a component's shader parameters to their values at a time, mostly an effect's life fraction. It applies
// textures, vectors and the three types with keys. Main thread only. Applying is hot.
class ShaderParamSet {
public:
    // Borrows the component, which a record holds, and loads its textures.
    void Init(const SfxShaderComponent &component);
    void Clear();
    bool IsEmpty() const { return uniforms_.empty() && macros_.empty(); }
    bool IsAnimated() const { return isAnimated_; }

    // On the effects' layer of a model's materials, whose alpha is the uniform "AlphaMtl" times the factor. The
    // techniques are rebuilt only when a macro has changed since the last call with those materials.
    void ApplyToLayer(double time, render::IMaterialGroup &materials, float alphaFactor);
    // Somebody has reset the layer: the next call sets the macros again.
    void ForgetLayers() { macroStates_.clear(); }
    void ApplyToMaterial(double time, render::IParamTable &table) const;
    // Attaches them, over the table's own values.
    void LayOverMaterial(double time, render::IParamTable &table) const;
    // Both do nothing without the uniform "AlphaMtl".
    void ApplyAlphaToSfx(double time, ISfxBase &effect) const;
    void ResetSfxAlpha(ISfxBase &effect) const;

    // Of the first uniform of that name that has float keys.
    std::optional<float> FloatAt(std::string_view name, double time) const;
    const Variable *FindParam(std::string_view name) const;
    render::ITexture *FindTexture(std::string_view name) const;

private:
    struct MacroState {
        const render::IMaterialGroup *materials; // never followed
        std::vector<bool> values;
    };

    bool SetValue(size_t index, double time, render::ParamValue value) const;
    void ApplyMacros(double time, render::IMaterialGroup &materials);

    std::span<const Variable> uniforms_, macros_;
    std::vector<render::TexturePtr> textures_; // one for each uniform; null for those that are none
    const Variable *alpha_ = nullptr;
    std::vector<MacroState> macroStates_;
    bool isAnimated_ = false;
};

} // namespace kivo::world
