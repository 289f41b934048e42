/*
 * Holds what a draw needs to know about a surface: technique, parameter table, macros, render
 * states, transparent mode and texture transforms. Apart from CopyAll, a new technique comes in
 * through Bind, which builds a fresh table and macro set and carries the present values over. A
 * change of mode or diffuse map can set a macro; UpdateTechniqueForMacros then looks up the
 * technique for it, which leads back to Bind. Own mode and opacity together select the drawn mode
 * and its presets. InitFromTechnique and CopyAll work with isLoading_ set, until FinishLoading
 * registers animations and publishes the material to other threads.
 */
#include "engine/render/material/Material.h"

#include "engine/common/Truncate.h"
#include "engine/math3d/ColorChannels.h"
#include "engine/render/Renderer.h"
#include "engine/render/effect/ParamTable.h"
#include "engine/render/effect/StatesCache.h"
#include "engine/render/material/MaterialEpoch.h"
#include "engine/render/material/MaterialMgr.h"
#include "engine/render/material/TransparentModes.h"
#include "engine/render/resource/TextureMgr.h"

#include <cmath>

namespace kivo::render {
namespace {

constexpr const char *kSeparateAlphaMacro = "SEPARATE_ALPHA_TEX";

// Null matches nothing. So a missing attribute reads as off, except MIPMAP_ENABLE, which is
// compared with "FALSE" and stays on when it is missing.
bool Is(const char *text, std::string_view wanted) { return text && text == wanted; }
const char *ToText(bool on) { return on ? "TRUE" : "FALSE"; }

} // namespace

// The manager updates animated materials, so it must drop this one before the memory goes away.
Material::~Material() {
    if (isAnimated_) MaterialMgr::Instance().SetAnimated(*this, false);
}

// The manager hears of the last release before Destroy, while the object is still complete.
void Material::Release() {
    if (DecRef() != 0) return;
    MaterialMgr::Instance().OnMaterialReleased(*this);
    Destroy();
}

void Material::SetDisplayName(const char *name) {
    // copy() returns the number of characters written, at most kMaxNameLength, and adds no
    // terminator. The array has one more element, so the 0 fits even after a cut. Null gives an
    // empty name.
    displayName_[std::string_view(name ? name : "").copy(displayName_, kMaxNameLength)] = 0;
    isChanged_ = true;
}

// From now on, the manager may access the material when it goes through all of them.
void Material::FinishLoading() {
    // Runs while isLoading_ is still set, so that Bind does not publish the material too early.
    if (Renderer::SetDebugMacros(macros_.get())) UpdateTechniqueForMacros();
    isLoading_ = false;
    // Does its full work only after isLoading_ is cleared. It makes up for the calls that returned
    // early during loading.
    OnTexTransChanged();
    // Must stay last. The release store pairs with the acquire load in IsReady: a thread that sees
    // true also sees every field written before.
    isReady_.store(true, std::memory_order_release);
}

// Not necessary for a material that is still being created, because nothing has been derived from it.
void Material::AdvanceEpoch() const {
    if (isReady_.load(std::memory_order_relaxed)) MaterialEpoch::Advance();
}

void Material::SetCullBack(bool on) {
    // Compare before Set overwrites the old value. Set counts as a change even if the value is the
    // same, but the epoch advances only for a real one.
    if (on != states_.cullBack) AdvanceEpoch();
    Set(states_.cullBack, on);
}

// Technique and values.

void Material::InitFromTechnique(ITechnique &technique) {
    isLoading_ = true;
    Bind(&technique, nullptr, nullptr);
    UpdateSeparateAlphaTex();
    FinishLoading();
}

bool Material::SetTechnique(ITechnique *technique, const IParamTable *table) { return Bind(technique, table, nullptr); }

bool Material::SetTechniqueOver(ITechnique *technique, const Material &source) {
    return Bind(technique, source.table_.get(), source.macros_.get());
}

// Takes each value from the material if it has it, otherwise from the arguments, or else from the technique's defaults.
bool Material::Bind(ITechnique *technique, const IParamTable *table, const IShaderMacro *macros) {
    // False means that nothing has changed. This includes the technique that is already in use, so
    // callers cannot take false as "not found".
    if (!technique || technique->GetKind() != ITechnique::kEffectKind || technique == technique_.get()) return false;
    // A clone, because the technique's own table must keep the defaults; SetTransparentMode reads
    // them back from there. Each copy below overwrites the one before, so their order is the
    // priority.
    ParamTablePtr values = technique->GetParamTable()->Clone();
    if (table) values->CopyValuesFrom(*table, true);
    if (table_) values->CopyValuesFrom(*table_, true);
    ShaderMacroPtr macroValues = technique->GetMacroSet()->Clone();
    // Set before the two copies, so that a value in either macro set wins over the one derived
    // from the mode.
    macroValues->SetMacro(kAlphaTestMacro, ToText(CutsOut(ownMode_)));
    if (macros) macroValues->CopyFrom(*macros);
    if (macros_) macroValues->CopyFrom(*macros_);

    SetTable(std::move(values));
    macros_ = std::move(macroValues);
    // Must come before UpdateMacroFlags, which reads the flags from technique_.
    technique_ = Hold(technique);
    UpdateMacroFlags();
    if (!isLoading_) isReady_.store(true, std::memory_order_release);
    return true;
}

void Material::SetTable(ParamTablePtr table) {
    AdvanceEpoch();
    table_ = std::move(table);
    // The position belongs to the layout of this table, so it has to be looked up again with each
    // new one.
    alphaRefPosition_ = table_ ? table_->Find("alphaRef") : -1;
    // A new table may happen to have the version number of the old one. 0 forces a new sort key
    // anyway, and the higher edits_ keeps GetVersion from repeating a value.
    sortKeyVersion_ = 0;
    isChanged_ = true;
    ++edits_;
}

bool Material::SetTechniqueByName(int32_t kind, const char *name) {
    if (kind != ITechnique::kEffectKind || !name || !ChangeTechnique(name, true)) return false;
    UpdateTechniqueForMacros(); // it may have macros that the old one did not have
    return true;
}

bool Material::ChangeTechnique(std::string_view name, bool levelLookup) {
    // Searches with the material's present macros, which are null before the first Bind.
    const TechniquePtr technique = MaterialMgr::FindTechnique(name, macros_.get(), levelLookup);
    return technique && !technique->IsNull() && Bind(technique.get(), nullptr, nullptr);
}

// The current technique stays if it is compiled for these values, even if it was requested with other macros or with
// none.
void Material::UpdateTechniqueForMacros() {
    if (!technique_) return;
    // Must be set before the texts are compared, because it is part of the text. Bind does not
    // call this method, so there is one lookup per call and no recursion.
    macros_->SetMacro(kSeparateAlphaMacro, ToText(HasSeparateAlpha()));
    const std::string &wanted = macros_->GetText();
    if (wanted == technique_->GetMacroText() || wanted == technique_->GetMacroSet()->GetText()) return;
    ChangeTechnique(technique_->GetKeyText(), false);
}

// Reads the macros that the technique was compiled with, not macros_, which may already hold newer
// values. Without a technique the defaults of Features apply.
void Material::UpdateMacroFlags() {
    features_ = {};
    if (!technique_) return;
    const IShaderMacro &macros = *technique_->GetMacroSet();
    features_ = {.instancing = Is(technique_->GetAttribute("INSTANCE_SUPPORTED"), "TRUE"),
                 .sh = Is(technique_->GetAttribute("SH_ENABLE"), "TRUE"),
                 .deferred = Is(technique_->GetAttribute("DEFERRED_ENABLE"), "TRUE"),
                 .mipmaps = !Is(technique_->GetAttribute("MIPMAP_ENABLE"), "FALSE"),
                 .dynamicGI = Is(macros.GetMacro("DYNAMIC_GI_ENABLE"), "TRUE"),
                 .cubeLight = Is(macros.GetMacro("CUBELIGHT_ENABLE"), "TRUE")};
    if (const char *alphaTest = macros.GetMacro(kAlphaTestMacro)) features_.alphaTest = Is(alphaTest, "TRUE");
}

// Needs a table. Both callers test technique_ first, which Bind sets together with the table.
bool Material::HasSeparateAlpha() const {
    const ITexture *texture = table_->GetTexture(ShaderSemantic::DiffuseMap);
    return texture && texture->HasAlphaTexture();
}

void Material::UpdateSeparateAlphaTex() {
    // A technique without this macro has no variant to switch to, so `current` is null and the
    // lookup is skipped.
    const char *current = technique_ ? macros_->GetMacro(kSeparateAlphaMacro) : nullptr;
    if (current && HasSeparateAlpha() != Is(current, "TRUE")) UpdateTechniqueForMacros();
}

bool Material::SetTexture(const char *parameter, ITexture *texture) {
    if (!table_) return false;
    if (features_.mipmaps) texture = ChooseLevels(parameter, texture);
    const bool isSet = table_->SetTexture(parameter, texture);
    // The new texture can lead to another technique, and Bind then replaces table_. A table
    // pointer taken from GetParamTable before this call may no longer be the current one.
    UpdateSeparateAlphaTex();
    return isSet;
}

bool Material::SetTextureFile(const char *parameter, const char *file) {
    const TextureRequest request{.mipLevels = features_.mipmaps ? kAllMipLevels : 1};
    // Null is treated as an empty name. The temporary holder keeps the texture alive until
    // SetTexture has returned.
    return SetTexture(parameter, TextureMgr::Instance().CreateTexture(file ? file : "", request).get());
}

ITexture *Material::GetTexture(const char *parameter) const { return table_ ? table_->GetTexture(parameter) : nullptr; }

// Lighting.

uint32_t Material::Pack(const math3d::Color &color) {
    // Cuts off the fraction and keeps the low byte: 0.5 gives 127.5 and becomes 127, but 2.0 gives
    // 510 and becomes 254.
    auto toByte = [](float channel) { return uint8_t(common::Truncate<int32_t>(channel * 255)); };
    return math3d::Color32(toByte(color.a), toByte(color.r), toByte(color.g), toByte(color.b)).value;
}

math3d::Color Material::Unpack(uint32_t color) { return math3d::ToColor(color); }

// SetPower accepts the full range of uint32_t, which needs more than 32 signed bits on the way
// back.
uint32_t Material::GetPower() const { return uint32_t(common::Truncate<int64_t>(lighting_.power)); }

void Material::SetLightingMaterialColors(const LightingMaterialColors &colors) {
    Set(lighting_, {Unpack(colors.diffuse), Unpack(colors.ambient), Unpack(colors.specular), Unpack(colors.emissive),
                    colors.power});
}

// The transparent mode.

void Material::SetTransparentMode(TransparentMode mode) {
    const TransparentMode before = std::exchange(ownMode_, mode);
    // Runs even if the mode is the same. This brings back the depth and blend presets after Reset
    // has cleared them.
    ChangeMode();
    if (mode == before) return;
    // The same position is valid in both tables, because this one is a clone of the technique's.
    // Must happen before UpdateTechniqueForMacros, since Bind would carry the changed value over
    // into the new table.
    if (CutsOut(before) && !CutsOut(mode) && table_) // the old mode has changed the value
        table_->GetValue(alphaRefPosition_).Assign(technique_->GetParamTable()->GetValue(alphaRefPosition_));
    if (!macros_) return;
    macros_->SetMacro(kAlphaTestMacro, ToText(CutsOut(mode)));
    UpdateTechniqueForMacros();
}

// Sets only the macro; the technique stays until UpdateTechniqueForMacros runs. If the source has
// the same mode but no such macro, nothing changes.
void Material::CopyAlphaTestFrom(const Material &source) {
    const bool isTheSame = source.macros_ && source.ownMode_ == ownMode_;
    const char *value = isTheSame ? source.macros_->GetMacro(kAlphaTestMacro) : ToText(CutsOut(ownMode_));
    if (macros_ && value) macros_->SetMacro(kAlphaTestMacro, value);
}

void Material::SetOpacity(float share) {
    if (share == opacity_) return;
    Set(opacity_, share);
    ApplyAlphaParam(); // outlines read it before the next draw
    ChangeMode();
}

// An opaque material keeps writing depth until it is half transparent. Otherwise a face could be seen through the back
// of its head. A material that cuts out keeps its holes.
void Material::ChangeMode() {
    const auto *own = FindTraits(ownMode_);
    const bool isSolid = !own || !own->Blends();
    // About 0.502. An opaque material at 0.8 is drawn as AlphaRWZ, at 0.5 already as AlphaRZ, and
    // at 1 in its own mode again.
    constexpr float half = 128 / 255.0f; // as scripts have it
    const TransparentMode fading = CutsOut(ownMode_) ? TransparentMode::AlphaRWZTest
                                   : opacity_ > half ? TransparentMode::AlphaRWZ
                                                     : TransparentMode::AlphaRZ;
    // A mode that blends by itself is kept at any opacity.
    SelectMode(isSolid && opacity_ < 1 ? fading : ownMode_);
}

void Material::SelectMode(TransparentMode mode) {
    if (mode != mode_) AdvanceEpoch();
    Set(mode_, mode);
    // Unset drops the presets. Another mode without traits leaves the present states in place.
    if (mode == TransparentMode::Unset) depthState_.reset();
    if (const auto *traits = FindTraits(mode)) depthState_ = StatesCache::Instance().GetDepthPreset(traits->depth);
    RefreshBlendState();
}

void Material::RefreshBlendState() {
    if (mode_ == TransparentMode::Unset) blendState_.reset();
    if (const auto *traits = FindTraits(mode_)) blendState_ = StatesCache::Instance().GetBlendPreset(traits->blend);
}

void Material::SetBlendOption(uint8_t option) {
    blendOption_ = option;
    RefreshBlendState();
}

bool Material::IsTransparent() const {
    // Asks the drawn mode, not the own one, so fading can change the answer.
    const auto *traits = FindTraits(mode_);
    return (technique_ && technique_->IsAlphaBlendEnabled()) || (traits && traits->Blends());
}

bool Material::IsDepthWrite() const {
    const auto *traits = FindTraits(mode_);
    // A mode without traits counts as writing depth.
    return (technique_ && technique_->IsDepthWriteEnabled()) || !traits || traits->depth == DepthPreset::TestAndWrite;
}

void Material::ApplyAlphaParam() {
    if (!FindTraits(mode_) || !table_) return;
    const auto *own = FindTraits(ownMode_);
    // The alpha state counts only if the own mode blends. There, alpha 128 at opacity 0.5 gives
    // about 0.25; for an opaque material the same values give 0.5.
    const float alpha = own && own->Blends() ? states_.alpha / 255.f : 1;
    table_->SetFloat(ShaderSemantic::AlphaMtl, alpha * opacity_);
}

bool Material::ApplyAlphaRefParam() {
    const auto *traits = FindTraits(mode_);
    if (traits && traits->cutsOut && table_) table_->GetValue(alphaRefPosition_).SetFloat(states_.alphaRef / 255.f);
    // Tells whether the drawn mode has traits, not whether a value was written.
    return traits != nullptr;
}

uint8_t Material::GetAlphaTest() {
    // For these modes the alpha reference plays no part: 255 leaves only fully opaque pixels in
    // the shape, 1 leaves out only those with alpha 0.
    switch (ownMode_) {
    case TransparentMode::AlphaRZ:
    case TransparentMode::BlendAdd:
        return 255;
    case TransparentMode::AlphaRWZ:
        return 1;
    default:
        break;
    }
    // If the shader has the macro, its value decides, even against the mode.
    if (!features_.alphaTest.value_or(CutsOut(ownMode_))) return 0;
    // Brings the table up to date first, because the reference is read from there. The state's own
    // value serves when there is no table.
    ApplyAlphaRefParam();
    float reference = states_.alphaRef / 255.f;
    if (table_) table_->GetEffectiveValue(alphaRefPosition_).GetFloat(reference);
    // Rounds instead of truncating, so 0.5 gives 127.5 and becomes 128. The clamp keeps the result
    // within a byte.
    return uint8_t(std::lround(std::clamp(reference, 0.f, 1.f) * 255));
}

// Texture transforms.

std::optional<math3d::Matrix> Material::GetPart(const ITexture *texture) {
    // A sprite counts as a part even if its rectangle is the whole texture.
    const bool isPart = texture && (texture->GetUVRect() != kWholeTexture || texture->GetType() == TextureKind::Sprite);
    if (!isPart) return {};
    math3d::Matrix part = math3d::kIdentity;
    texture->ApplyUVTransform(part);
    return part;
}

std::optional<math3d::Matrix> Material::GetTextureMatrix(uint32_t stage) const {
    if (table_)
        if (auto part = GetPart(table_->GetEffectiveValue(technique_->GetSamplerParam(stage)).GetTexture()))
            return part;
    if (IMaterialTexTrans *transform = GetActiveTexTrans(stage)) return transform->GetMatrix();
    return {};
}

void Material::EnableTexTrans(bool on) {
    // The transforms are created once and stay when switched off, so their settings are back when
    // it is switched on again.
    if (on && !transforms_) {
        transforms_ = std::make_unique<Transforms>();
        for (int32_t stage = 0; MaterialTexTrans & transform : *transforms_) transform.Bind(this, stage++);
    }
    if (std::exchange(isTexTransOn_, on) != on) OnTexTransChanged();
}

IMaterialTexTrans *Material::GetTexTrans(uint32_t stage) const {
    return transforms_ && stage < kTexTransStages ? &(*transforms_)[stage] : nullptr;
}

IMaterialTexTrans *Material::GetActiveTexTrans(uint32_t stage) const {
    // transforms_ needs no check: isTexTransOn_ becomes true only in EnableTexTrans, after they
    // have been created.
    const bool isActive = isTexTransOn_ && stage < kTexTransStages && (*transforms_)[stage].HasTransform();
    return isActive ? &(*transforms_)[stage] : nullptr;
}

void Material::OnTexTransChanged() {
    isChanged_ = true;
    ++edits_;
    if (isLoading_) return;
    bool isAnimated = false;
    mirroredStages_ = 0;
    // Does not run when transforms are off, so switching them off clears the mirrored stages and
    // ends the animation.
    for (uint32_t stage = 0; isTexTransOn_ && stage < kTexTransStages; ++stage) {
        const MaterialTexTrans &transform = (*transforms_)[stage];
        isAnimated |= transform.IsAnimated();
        // Two bits per stage: stage 1 sets 4 for U and 8 for V, so 12 for both.
        if (transform.GetUAddressMode() == TexAddressMode::Mirror) mirroredStages_ |= kMirrorU << 2 * stage;
        if (transform.GetVAddressMode() == TexAddressMode::Mirror) mirroredStages_ |= kMirrorV << 2 * stage;
    }
    if (std::exchange(isAnimated_, isAnimated) != isAnimated) MaterialMgr::Instance().SetAnimated(*this, isAnimated);
}

void Material::UpdateTexTransAnimations() {
    for (MaterialTexTrans &transform : *transforms_) transform.UpdateClocks();
    // Set directly, without edits_, so TakeChanged reports the motion but GetVersion stays the
    // same.
    isChanged_ = true;
}

// As a whole.

bool Material::TakeChanged() {
    // Callers can change the table and the macros through their pointers, which does not set
    // isChanged_. Comparing the version and the key finds those changes too.
    const uint64_t version = table_ ? table_->GetVersion() : 0;
    const uint32_t macroKey = macros_ ? macros_->GetKey() : 0;
    const bool isChanged = isChanged_ || version != takenVersion_ || macroKey != takenMacroKey_;
    // Reading clears the state, so a change is reported to one caller only.
    isChanged_ = false, takenVersion_ = version, takenMacroKey_ = macroKey;
    return isChanged;
}

// The macros stay even if the technique goes, and the next Bind takes them over.
void Material::Reset(bool releaseTechnique) {
    if (releaseTechnique) {
        SetTable(nullptr);
        technique_.reset();
    }
    depthState_.reset();
    blendState_.reset();
    Set(lighting_, {});
}

void Material::CopyFrom(const IMaterial &source, bool copyExtras) {
    const auto &other = static_cast<const Material &>(source);
    if (&other == this) return;
    Reset(false);
    // Must come before the assignment of all states, which would hide a change of culling from the
    // epoch.
    SetCullBack(other.states_.cullBack);
    states_ = other.states_;
    lighting_ = other.lighting_;
    if (table_ && other.table_) table_->CopyValuesFrom(*other.table_, copyExtras);
    CopyTexTransFrom(other);
}

void Material::CopyAll(const Material &other) {
    // Keeps the calls below from registering a half-copied material as animated; FinishLoading
    // does that once at the end.
    isLoading_ = true;
    SetDisplayName(other.displayName_);
    technique_ = Hold(other.technique_.get());
    // The technique is shared, but the table and the macros are cloned, so later changes to one
    // material do not reach the other.
    SetTable(other.table_ ? other.table_->Clone() : nullptr);
    macros_ = other.macros_ ? other.macros_->Clone() : nullptr;
    features_ = other.features_;
    states_ = other.states_;
    lighting_ = other.lighting_;
    ownMode_ = other.ownMode_, mode_ = other.mode_;
    opacity_ = other.opacity_;
    depthState_ = other.depthState_, blendState_ = other.blendState_;
    tag_ = other.tag_, blendOption_ = other.blendOption_;
    CopyTexTransFrom(other);
    UpdateSeparateAlphaTex();
    FinishLoading();
}

void Material::CopyTexTransFrom(const Material &other) {
    // Creates this material's transforms if needed. If the other has them off, nothing is copied,
    // and existing ones keep their settings.
    EnableTexTrans(other.isTexTransOn_);
    for (uint32_t stage = 0; isTexTransOn_ && stage < kTexTransStages; ++stage)
        (*transforms_)[stage].CopyFrom((*other.transforms_)[stage]);
}

void Material::CopyMacrosFrom(const Material &other) {
    if (macros_ && other.macros_) macros_->CopyFrom(*other.macros_);
}

bool Material::HasSameTexTrans(const Material &other) const {
    if (isTexTransOn_ != other.isTexTransOn_) return false;
    for (uint32_t stage = 0; isTexTransOn_ && stage < kTexTransStages; ++stage)
        if (!(*transforms_)[stage].HasSameMotion((*other.transforms_)[stage])) return false;
    return true;
}

bool Material::RendersSameAs(Material &source) {
    const auto states = [](const Material &material) {
        return std::tie(material.states_, material.lighting_, material.ownMode_, material.mode_, material.opacity_,
                        material.blendOption_, material.depthState_, material.blendState_, material.tag_);
    };
    const auto isSameTechnique = [&] {
        // If one has no technique, they match only if the other has none either.
        if (!technique_ || !source.technique_) return technique_ == source.technique_;
        return technique_->GetKeyText() == source.technique_->GetKeyText() &&
               technique_->GetMacroSet()->GetText() == source.technique_->GetMacroSet()->GetText() &&
               macros_->GetText() == source.macros_->GetText();
    };
    if (states(*this) != states(source) || !isSameTechnique() || !HasSameTexTrans(source)) return false;
    // The alpha values get into the table only when these are called, so a drawn and an undrawn
    // material could differ there without looking different. This writes to both tables, which is
    // why the source is not const.
    for (Material *material : {this, &source}) { // as draws do
        material->ApplyAlphaParam();
        material->ApplyAlphaRefParam();
    }
    // The tables can be compared because the technique check has passed. Without a table there are
    // no values left to compare.
    return !table_ || static_cast<const ParamTable &>(*table_).HasValuesOf(static_cast<ParamTable &>(*source.table_));
}

} // namespace kivo::render
