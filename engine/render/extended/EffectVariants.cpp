#include "engine/render/extended/EffectVariants.h"

#include "engine/render/Renderer.h"
#include "engine/render/pipeline/RenderGeometry.h"
#include "engine/render/pipeline/RenderMethodEffect.h"

namespace kivo::render {

namespace {

constexpr const char *kSeparateAlpha = "SEPARATE_ALPHA_TEX";

const char *ToValue(bool on) { return on ? "TRUE" : "FALSE"; }

} // namespace

IShaderMacro &EffectVariants::Load(std::string_view effectPath, std::string_view techniqueName) {
    Renderer &renderer = Renderer::Instance();
    effectPath_ = effectPath;
    techniqueName_ = techniqueName;
    variants_ = {};
    technique_ = renderer.CreateTechniqueByFile(effectPath_, techniqueName_);
    const IShaderMacro *supported = technique_ ? technique_->GetMacroSet() : nullptr;
    macros_ = supported ? supported->Clone() : renderer.CreateShaderMacro();
    knowsSeparateAlpha_ = macros_->GetMacro(kSeparateAlpha) != nullptr;
    return *macros_;
}

uint32_t EffectVariants::GetKey(const RenderGeometry &geometry) const {
    const ITexture *picture = knowsSeparateAlpha_ ? geometry.GetMaterialTexture(ShaderSemantic::DiffuseMap) : nullptr;
    return (geometry.GetSkinRowCount() ? Skin : 0u) | (geometry.GetAlphaTest() ? AlphaTest : 0u) |
           (picture && picture->HasAlphaTexture() ? SeparateAlpha : 0u);
}

EffectVariants::Variant EffectVariants::Compile(uint32_t key) {
    macros_->SetMacro("GPU_SKIN_ENABLE", ToValue(key & Skin));
    macros_->SetMacro("ALPHA_TEST_ENABLE", ToValue(key & AlphaTest));
    if (knowsSeparateAlpha_) macros_->SetMacro(kSeparateAlpha, ToValue(key & SeparateAlpha));
    TechniquePtr technique = Renderer::Instance().CreateTechniqueByFile(effectPath_, techniqueName_, macros_.get());
    if (!technique || technique->IsNull()) return {};
    ParamTablePtr values = technique->GetParamTable()->Clone();
    return {std::move(technique), std::move(values)};
}

const EffectVariants::Variant *EffectVariants::GetVariant(const RenderGeometry &geometry) {
    if (!technique_) return nullptr;
    const uint32_t key = GetKey(geometry);
    std::optional<Variant> &variant = variants_[key];
    if (!variant) variant = Compile(key);
    return variant->technique ? &*variant : nullptr;
}

IParamTable *EffectVariants::Prepare(const RenderGeometry &geometry, const IParamTable &values) {
    const Variant *variant = GetVariant(geometry);
    if (!variant) return nullptr;
    variant->values->CopyValuesFrom(values, true);
    return variant->values.get();
}

void EffectVariants::Draw(const RenderGeometry &geometry, const DrawTransform &transform) {
    const Variant *variant = GetVariant(geometry);
    if (!variant) return;
    RenderMethodEffect &method = RenderMethodEffect::Instance();
    method.SetTechnique(variant->technique.get());
    method.ApplyParamTable(*variant->values);
    method.DrawGeometry(geometry, transform);
}

} // namespace kivo::render
