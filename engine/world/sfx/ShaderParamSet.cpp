#include "engine/world/sfx/ShaderParamSet.h"

#include "engine/math3d/ColorChannels.h"
#include "engine/render/IRenderer.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/render/material/IMaterialGroup.h"
#include "engine/world/sfx/ISfxBase.h"

namespace kivo::world {

using render::IMaterialGroup;

namespace {

constexpr std::string_view kAlphaUniform = "AlphaMtl";

const Variable *FindFloatKeys(std::span<const Variable> uniforms, std::string_view name) {
    for (const Variable &uniform : uniforms)
        if (uniform.GetType() == VariableType::FloatKeyFrame && uniform.GetName() == name) return &uniform;
    return nullptr;
}

} // namespace

void ShaderParamSet::Init(const SfxShaderComponent &component) {
    Clear();
    uniforms_ = component.uniforms;
    macros_ = component.macros;
    isAnimated_ =
        std::ranges::any_of(uniforms_, &Variable::IsKeyFrame) || std::ranges::any_of(macros_, &Variable::IsKeyFrame);
    alpha_ = FindFloatKeys(uniforms_, kAlphaUniform);
    textures_.resize(uniforms_.size());
    for (size_t i = 0; i < uniforms_.size(); ++i)
        if (std::string path; uniforms_[i].GetString(path))
            textures_[i] = common::g_interfaces.renderer->CreateTexture(path.c_str());
}

void ShaderParamSet::Clear() { *this = {}; }

void ShaderParamSet::ApplyMacros(double time, IMaterialGroup &materials) {
    auto state = std::ranges::find(macroStates_, &materials, &MacroState::materials);
    const bool isFirst = state == macroStates_.end();
    if (isFirst) state = macroStates_.insert(state, {&materials, std::vector<bool>(macros_.size())});

    render::IMaterialController &layer = *materials.GetController(IMaterialGroup::kEffectController);
    bool hasChanged = false;
    for (size_t i = 0; i < macros_.size(); ++i) {
        const std::string &name = macros_[i].GetName();
        bool value;
        if (!macros_[i].GetBoolAt(value, time)) continue;
        // HasMacro, because the end of another effect resets the whole layer.
        if (!isFirst && state->values[i] == value && layer.HasMacro(name)) continue;
        layer.SetMacro(name.c_str(), value ? "TRUE" : "FALSE");
        state->values[i] = value;
        hasChanged = true;
    }
    if (hasChanged) materials.RebuildTechniques();
}

void ShaderParamSet::ApplyToLayer(double time, IMaterialGroup &materials, float alphaFactor) {
    if (!macros_.empty()) ApplyMacros(time, materials);
    render::IMaterialController &layer = *materials.GetController(IMaterialGroup::kEffectController);
    for (size_t i = 0; i < uniforms_.size(); ++i) {
        const Variable &uniform = uniforms_[i];
        const char *name = uniform.GetName().c_str();
        if (math3d::Color32 color; uniform.GetColorAt(color, time)) {
            layer.SetVector4(name, math3d::ToChannels(color));
        } else if (float number; uniform.GetFloatAt(number, time)) {
            if (name == kAlphaUniform)
                layer.SetAlpha(number * alphaFactor);
            else
                layer.SetFloat(name, number);
        } else if (bool flag; uniform.GetBoolAt(flag, time)) {
            layer.SetBool(name, flag);
        } else if (textures_[i]) {
            layer.SetTexture(name, textures_[i].get());
        }
    }
}

bool ShaderParamSet::SetValue(size_t index, double time, render::ParamValue value) const {
    const Variable &uniform = uniforms_[index];
    if (math3d::Color32 color; uniform.GetColorAt(color, time)) {
        const std::array channels = math3d::ToChannels(color);
        return value.SetVector4(channels.data()) || value.SetVector3(channels.data());
    }
    if (float number; uniform.GetFloatAt(number, time)) return value.SetFloat(number);
    if (bool flag; uniform.GetBoolAt(flag, time)) return value.SetBool(flag);
    if (math3d::Vector3 vector; uniform.GetVector(vector)) return value.SetVector3(&vector.x);
    return textures_[index] && value.SetTexture(textures_[index].get());
}

void ShaderParamSet::ApplyToMaterial(double time, render::IParamTable &table) const {
    for (size_t i = 0; i < uniforms_.size(); ++i) SetValue(i, time, table[uniforms_[i].GetName()]);
}

void ShaderParamSet::OverrideMaterial(double time, render::IParamTable &table) const {
    for (size_t i = 0; i < uniforms_.size(); ++i) {
        const std::string &name = uniforms_[i].GetName();
        const render::ParamValue own = table[name];
        const auto shown = std::make_shared<render::RuntimeParamValue>(name, own.GetType(), own.GetCount());
        if (shown->Assign(own) && SetValue(i, time, *shown)) table.AttachValue(shown);
    }
}

void ShaderParamSet::ApplyAlphaToSfx(double time, ISfxBase &effect) const {
    if (float alpha; alpha_ && alpha_->GetFloatAt(alpha, time)) effect.SetAlphaPercent(alpha);
}

void ShaderParamSet::ResetSfxAlpha(ISfxBase &effect) const {
    if (alpha_) effect.SetAlphaPercent(1);
}

std::optional<float> ShaderParamSet::FloatAt(std::string_view name, double time) const {
    const Variable *uniform = FindFloatKeys(uniforms_, name);
    if (float value; uniform && uniform->GetFloatAt(value, time)) return value;
    return std::nullopt;
}

const Variable *ShaderParamSet::FindParam(std::string_view name) const {
    const auto found = std::ranges::find(uniforms_, name, &Variable::GetName);
    return found == uniforms_.end() ? nullptr : &*found;
}

render::ITexture *ShaderParamSet::FindTexture(std::string_view name) const {
    const Variable *uniform = FindParam(name);
    return uniform ? textures_[size_t(uniform - uniforms_.data())].get() : nullptr;
}

} // namespace kivo::world
