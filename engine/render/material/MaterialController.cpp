#include "engine/render/material/MaterialController.h"

#include "engine/math3d/Matrix.h"
#include "engine/render/material/MaterialGroup.h"
#include "engine/render/material/MaterialMgr.h"
#include "engine/render/resource/TextureMgr.h"

namespace kivo::render {

using enum ParamValueType;

static MaterialController::TargetFinder g_findTarget;

void MaterialController::SetTargetFinder(TargetFinder finder) { g_findTarget = std::move(finder); }

bool MaterialController::LoadTechnique(int32_t kind, const char *key) {
    if (kind != ITechnique::kEffectKind || !key) return false;
    const TechniquePtr technique = MaterialMgr::FindTechnique(key, nullptr, true);
    return technique && !technique->IsNull() && SetTechnique(technique.get());
}

bool MaterialController::SetTechnique(ITechnique *technique) {
    if (technique == technique_.get()) return false;
    technique_ = Hold(technique);
    group_.ApplyTechniques();
    return true;
}

void MaterialController::SetMacro(const char *name, const char *value) {
    if (!name || !value) return;
    // Do this before the macro is stored, because new copies would be compiled for it immediately.
    if (!group_.SourcesHaveMacro(name, value)) group_.MakeCopies();
    const auto found = std::ranges::find(macros_, name, &Macro::name);
    (found != macros_.end() ? *found : macros_.emplace_back(name)).value = value;
    group_.ApplyMacros();
}

bool MaterialController::HasMacro(std::string_view name) const {
    return std::ranges::find(macros_, name, &Macro::name) != macros_.end();
}

void MaterialController::SetTransparentMode(TransparentMode mode) {
    mode_ = mode;
    group_.ApplyTransparentModes();
}

void MaterialController::SetAlpha(float factor) {
    alpha_ = factor;
    group_.ApplyAlpha();
}

// Values.

RuntimeParamValue *MaterialController::Find(ParamKey key) const {
    for (const RuntimeParamValuePtr &value : values_) {
        const ParamKey own = value->GetKey();
        if (own.bySemantic == key.bySemantic && own.semantic == key.semantic && own.name == key.name)
            return value.get();
    }
    return nullptr;
}

// Effects set the same value in every frame. This only costs the searches, and does not touch the materials.
template <class Setter>
bool MaterialController::Set(ParamKey key, ParamValueType type, uint32_t count, Setter setter) {
    RuntimeParamValue *value = Find(key);
    if (value && value->GetType() == type && value->GetCount() == count) {
        const bool isSet = setter(*value);
        group_.OnValueSet(*value);
        return isSet;
    }
    const auto fresh = std::make_shared<RuntimeParamValue>(key, type, count);
    const bool isSet = setter(*fresh);
    if (value) {
        group_.DetachValue(*value);
        std::erase_if(values_, [&](const RuntimeParamValuePtr &own) { return own.get() == value; });
    }
    values_.push_back(fresh);
    group_.ApplyValues();
    return isSet;
}

bool MaterialController::SetFloats(ParamKey key, ParamValueType type, std::span<const float> values) {
    const auto count = uint32_t(values.size());
    return values.size() <= RuntimeParamValue::kMaxCount &&
           Set(key, type, count, [&](ParamValue &own) { return own.SetFloats(values.data(), count); });
}

// The shader of the materials may depend on the texture.
bool MaterialController::SetTextureValue(ParamKey key, ITexture *texture) {
    const ParamValue *known = Find(key);
    if (known && known->GetType() == Texture && known->GetTexture() == texture) return true;
    Set(key, Texture, 1, [&](ParamValue &own) { return own.SetTexture(texture); });
    group_.ApplyTextures();
    return true;
}

bool MaterialController::SetBool(const char *name, bool value) {
    return Set(name, Bool, 1, [&](ParamValue &own) { return own.SetBool(value); });
}

bool MaterialController::SetInt(const char *name, int32_t value) {
    return Set(name, Int, 1, [&](ParamValue &own) { return own.SetInt(value); });
}

bool MaterialController::SetFloat(const char *name, float value) {
    return Set(name, Float, 1, [&](ParamValue &own) { return own.SetFloat(value); });
}

bool MaterialController::SetVector3(const char *name, const math3d::Vector3 &value) {
    return SetFloats(name, Vector3, std::array{value.x, value.y, value.z});
}

bool MaterialController::SetVector4(const char *name, std::span<const float, 4> value) {
    return SetFloats(name, Vector4, value);
}

bool MaterialController::SetVector4BySemantic(ShaderSemantic semantic, std::span<const float, 4> value) {
    return SetFloats(semantic, Vector4, value);
}

bool MaterialController::SetMatrix(const char *name, const math3d::Matrix &value) {
    return SetFloats(name, Matrix, {value.m[0], 16});
}

bool MaterialController::SetMatrixBySemantic(ShaderSemantic semantic, const math3d::Matrix &value) {
    return SetFloats(semantic, Matrix, {value.m[0], 16});
}

bool MaterialController::SetFloatArray(const char *name, std::span<const float> values) {
    return SetFloats(name, FloatArray, values);
}

bool MaterialController::SetVector4Array(const char *name, std::span<const float> values) {
    return SetFloats(name, Vector4Array, values);
}

bool MaterialController::SetTexture(const char *name, ITexture *texture) {
    return SetTextureValue(name, group_.IsMipmapEnabled() ? Material::ChooseLevels(name, texture) : texture);
}

bool MaterialController::SetTextureBySemantic(ShaderSemantic semantic, ITexture *texture) {
    return SetTextureValue(semantic, texture);
}

bool MaterialController::SetTextureByPath(const char *name, const char *path) {
    const TextureRequest request{.mipLevels = group_.IsMipmapEnabled() ? kAllMipLevels : 1};
    return SetTexture(name, TextureMgr::Instance().CreateTexture(path ? path : "", request).get());
}

bool MaterialController::SetRenderTargetTexture(const char *name, const char *target, uint32_t clearColor) {
    ITexture *texture = g_findTarget && target ? g_findTarget(target, clearColor) : nullptr;
    return texture && SetTexture(name, texture);
}

// The layer as a whole.

void MaterialController::CopyTo(IMaterialController &other) const {
    if (&other == this) return;
    if (technique_) other.SetTechnique(technique_.get());
    for (const RuntimeParamValuePtr &value : values_) {
        if (value->GetKey().bySemantic) continue;
        const std::string name(value->GetKey().name);
        float numbers[4];
        if (value->GetFloat(numbers[0])) other.SetFloat(name.c_str(), numbers[0]);
        if (value->GetType() == Vector4 && value->GetVector4(numbers)) other.SetVector4(name.c_str(), numbers);
        if (value->GetType() == Texture) other.SetTexture(name.c_str(), value->GetTexture());
    }
}

void MaterialController::Reset() {
    Clear();
    group_.ApplyAll();
}

bool MaterialController::HasOverrides() const {
    return technique_ || mode_ != TransparentMode::Unset || alpha_ != 1 || !values_.empty() || !macros_.empty();
}

void MaterialController::Clear() {
    for (const Macro &macro : std::exchange(macros_, {})) group_.RemoveMacro(macro.name);
    for (const RuntimeParamValuePtr &value : std::exchange(values_, {})) group_.DetachValue(*value);
    technique_.reset();
    mode_ = TransparentMode::Unset;
    alpha_ = 1;
}

} // namespace kivo::render
