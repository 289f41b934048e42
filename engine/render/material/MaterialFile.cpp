// A material file, XML as text or binary. "Material" is the root or a child of it.
//
//     <Material Version="0,0,1,3" Name="bark">
//       <AnimParam Speed="1.000000"/>
//       <ShaderMacro><Macro0 Key="NORMAL_MAP_ENABLE" Val="TRUE"/></ShaderMacro>
//       <Technique Type="Effect" TechName="common\shader\model.fx::TShader"/>
//       <ParamTable><Tex0 Value="tree\bark.png"/></ParamTable>
//       <LightingMaterial Diffuse="r,g,b,a" Ambient="" Specular="" Emissive="" Power="0"/>
//       <RenderStates LightingEnable="True" SpecularEnable="" VColorEnable="" AlphaRef="0" AlphaVal="255" CullBack="">
//         <TransparentMode TransparentMode="1"/>
//       </RenderStates>
//       <TextureStageState TextureTrans="True"><Stage0 .../> ... <Stage7 .../></TextureStageState>
//
// Only macros and parameters that differ from the technique's defaults are written.
#include "engine/common/Truncate.h"
#include "engine/common/log/LogPrint.h"
#include "engine/framework/Text.h"
#include "engine/game/ResourceFiles.h"
#include "engine/render/effect/EffectMgr.h"
#include "engine/render/effect/ShaderMacroMgr.h"
#include "engine/render/effect/XmlSerializer.h"
#include "engine/render/material/Material.h"
#include "engine/render/material/MaterialDiagnostics.h"
#include "engine/render/material/MaterialMgr.h"
#include "engine/render/material/TransparentModes.h"
#include "engine/utils/xml/Diagnostics.h"

namespace kivo::render {
namespace {

constexpr uint32_t kVersionWithName = 257;
constexpr uint32_t kVersionWithStates = 259;
constexpr uint32_t kVersion = 259;

constexpr const char *kStageNames[] = {"Stage0", "Stage1", "Stage2", "Stage3", "Stage4", "Stage5", "Stage6", "Stage7"};
static_assert(std::size(kStageNames) == IMaterial::kTexTransStages);

constexpr std::pair<const char *, math3d::Color LightingMaterial::*> kColors[] = {
    {"Diffuse", &LightingMaterial::diffuse},
    {"Ambient", &LightingMaterial::ambient},
    {"Specular", &LightingMaterial::specular},
    {"Emissive", &LightingMaterial::emissive}};

LightingMaterial ReadLighting(ISerializer &in) {
    ScopedChild element(in, "LightingMaterial");
    LightingMaterial lighting;
    for (const auto &[name, color] : kColors) {
        float channels[4] = {};
        in.ReadValue(ParamValueType::Vector4, name, channels);
        lighting.*color = {channels[0], channels[1], channels[2], channels[3]};
    }
    lighting.power = in.ReadFloat("Power");
    return lighting;
}

void WriteLighting(ISerializer &out, const LightingMaterial &lighting) {
    ScopedChild element(out, "LightingMaterial");
    for (const auto &[name, member] : kColors) {
        const math3d::Color &color = lighting.*member;
        out.WriteValue(ParamValueType::Vector4, name, std::array{color.r, color.g, color.b, color.a});
    }
    out.WriteFloat("Power", lighting.power);
}

// Returns false if there is no such element. `effect` is the effect file that the material was written for.
bool ReadMacros(ISerializer &in, IShaderMacro &macros, std::string_view effect) {
    if (!in.HasChild("ShaderMacro")) return false;
    ScopedChild element(in, "ShaderMacro");
    for (int32_t i = 0, count = in.GetChildCount(); i < count; ++i) {
        ScopedChild macro(in, i);
        const std::string key = in.ReadText("Key"), value = in.ReadText("Val");
        const bool isSet = macros.SetMacro(key, value, MacroSource::Game);
        if (!macros.GetMacro(key)) {
            if (!EffectMgr::Instance().HasWord(effect, key)) in.Reject("Key");
        } else if (!isSet || !ShaderMacroMgr::Instance().GetNumber(value)) {
            in.Reject("Val");
        }
    }
    return true;
}

// Parameters that only exist in other variants of the effect are not mistakes.
void SkipOtherParams(ISerializer &in, const IParamTable &table, std::string_view effect) {
    ScopedChild element(in, "ParamTable");
    for (int32_t i = 0, count = in.GetChildCount(); i < count; ++i) {
        const std::string name = in.GetChildName(i);
        if (table.Find(name) >= 0 || !EffectMgr::Instance().HasWord(effect, name)) continue;
        ScopedChild param(in, i);
        in.Skip();
    }
}

// Old files, for fixed-function materials, store it in the last component of a color.
uint8_t GetLegacyAlpha(const IParamTable &table) {
    float color[4] = {};
    if (table.Find("Alpha") < 0) return 255;
    table.GetVector4("Alpha", color);
    return uint8_t(common::Truncate<int32_t>(color[3] * 255));
}

} // namespace

// Everything that is needed to find the technique. Only this part of loading can fail.
struct Material::FileHead {
    bool ReadTechniqueName(ISerializer &in);
    void ReadStates(ISerializer &in);
    std::string_view GetEffect() const { return std::string_view(techniqueName).substr(0, techniqueName.find("::")); }

    uint32_t version = 0;
    std::string techniqueName;
    bool isLegacyAlpha = false;
    RenderStates states;
    bool hasAlpha = false, hasAlphaRef = false;
    TransparentMode mode = TransparentMode::Unset;
    TechniquePtr technique;
    ShaderMacroPtr macros;
};

bool Material::FileHead::ReadTechniqueName(ISerializer &in) {
    ScopedChild element(in, "Technique");
    const std::string type = in.ReadText("Type"), name = in.ReadText("TechName");
    if (!sys::EqualsNoCase(type, "Effect") && !sys::EqualsNoCase(type, "Kivo")) return in.Reject("Type"), false;
    techniqueName = name;
    isLegacyAlpha = techniqueName == "<ModelAlphaTech>";
    if (isLegacyAlpha || techniqueName == "<ModelNormalTech>") techniqueName = "<ModelNormalTech>::TNoShader";
    MaterialMgr::Instance().GetEffectParser(techniqueName, techniqueName);
    return true;
}

void Material::FileHead::ReadStates(ISerializer &in) {
    ScopedChild element(in, "RenderStates");
    // A missing flag has the value of the flag before it. Files rely on that.
    states.lighting = in.ReadBool("LightingEnable", true);
    states.specular = in.ReadBool("SpecularEnable", states.lighting);
    states.vertexColor = in.ReadBool("VColorEnable", states.specular);
    states.cullBack = in.ReadBool("CullBack", states.vertexColor);
    hasAlphaRef = in.HasAttribute("AlphaRef");
    hasAlpha = in.HasAttribute("AlphaVal");
    states.alphaRef = uint8_t(in.ReadWord(ParamValueType::UInt, "AlphaRef", states.alphaRef));
    states.alpha = uint8_t(in.ReadWord(ParamValueType::UInt, "AlphaVal", states.alpha));
    if (in.HasChild("TransparentMode")) {
        ScopedChild child(in, "TransparentMode");
        const uint32_t number = in.ReadWord(ParamValueType::UInt, "TransparentMode", 0);
        if (number > uint32_t(TransparentMode::AlphaRWZTest)) in.Reject("TransparentMode");
        mode = TransparentMode(number);
    }
    if (mode == TransparentMode::Unset && in.ReadBool("AlphaTestEnable", false)) mode = TransparentMode::AlphaTest;
}

bool Material::ReadHead(ISerializer &in, FileHead &head) const {
    head.version = in.ReadWord(ParamValueType::Color, "Version", 0);
    head.states = states_;
    if (head.version >= kVersionWithStates) head.ReadStates(in);
    if (!head.ReadTechniqueName(in)) return false;
    if (head.isLegacyAlpha) head.mode = TransparentMode::AlphaRZ;
    if (head.mode == TransparentMode::Unset)
        head.mode = head.states.alphaRef > 0 ? TransparentMode::AlphaTest : TransparentMode::Opaque;

    // The first technique shows which macros exist. The second one is compiled for their values in the file. The
    // material keeps the macro set that was used to request it.
    const bool levelLookup = MaterialMgr::Instance().AppliesLevelToFiles();
    const ShaderMacroPtr requested = macros_ ? macros_->Clone() : nullptr;
    head.technique = MaterialMgr::FindTechnique(head.techniqueName, requested.get(), levelLookup);
    if (!head.technique) return false;
    head.macros = head.technique->GetMacroSet()->Clone();
    const char *alphaTest = CutsOut(head.mode) ? "TRUE" : "FALSE", *before = head.macros->GetMacro(kAlphaTestMacro);
    const bool isOther = before && std::string_view(before) != alphaTest;
    if (isOther) head.macros->SetMacro(kAlphaTestMacro, alphaTest);
    if (ReadMacros(in, *head.macros, head.GetEffect()) || isOther)
        head.technique = MaterialMgr::FindTechnique(head.techniqueName, head.macros.get(), levelLookup);
    return head.technique != nullptr;
}

bool Material::Load(ISerializer &in) {
    ScopedChild element(in, "Material");
    FileHead head;
    if (!ReadHead(in, head)) {
        common::LogError("Material [%s] names no technique: \"%s\"",
                         GetName().Empty() ? in.ReadText("Name").c_str() : GetName().c_str(),
                         head.techniqueName.c_str());
        return false;
    }

    isLoading_ = true;
    SetTable(head.technique->GetParamTable()->Clone());
    technique_ = std::move(head.technique);
    macros_ = std::move(head.macros);
    UpdateMacroFlags();
    SetDisplayName(head.version >= kVersionWithName ? in.ReadText("Name").c_str() : "");
    table_->Load(in, features_.mipmaps);
    SkipOtherParams(in, *table_, head.GetEffect());
    lighting_ = ReadLighting(in);
    LoadMode(head);
    LoadTexTrans(in);
    UpdateSeparateAlphaTex();
    FinishLoading();
    return true;
}

void Material::LoadMode(const FileHead &head) {
    states_ = head.states;
    isAlphaSet_ |= head.hasAlpha;
    isAlphaRefSet_ |= head.hasAlphaRef;
    SelectMode(TransparentMode::Unset);
    SelectMode(ownMode_ = head.mode);
    if (head.isLegacyAlpha) SetAlpha(GetLegacyAlpha(*table_));
    if (mode_ == TransparentMode::Opaque || mode_ == TransparentMode::AlphaTest) SetAlpha(255);
}

void Material::LoadTexTrans(ISerializer &in) {
    if (!in.HasChild("TextureStageState")) return EnableTexTrans(false);
    ScopedChild element(in, "TextureStageState");
    EnableTexTrans(in.ReadBool("TextureTrans", isTexTransOn_));
    if (!in.ReadBool("TextureTrans", true)) in.Skip(); // switched off
    for (uint32_t stage = 0; isTexTransOn_ && stage < kTexTransStages; ++stage) {
        ScopedChild child(in, kStageNames[stage]);
        (*transforms_)[stage].Load(in);
    }
}

int32_t Material::LoadFromFile() {
    const char *name = GetName().c_str();
    const game::FilePtr file = game::OpenOrReport("Material file", name);
    if (!file) return -1;
    XmlSerializer in;
    if (!in.Open({file->GetData(), file->GetSize()})) {
        common::LogError("Material file %s parse error!", name);
        return -1;
    }
    const bool isLoaded = Load(in);
    LogDiagnostics("Material file", name, in);
    return isLoaded ? 0 : -1;
}

void Material::LogDiagnostics(const char *kind, const char *path, const XmlSerializer &in) {
    xml::LogDiagnostics(kind, path, in.GetRoot(), kMaterialNotNeeded);
}

void Material::SaveMacros(ISerializer &out) const {
    ScopedChild element(out, "ShaderMacro");
    int32_t written = 0;
    for (int32_t i = 0; const char *name = technique_ ? macros_->NameAt(i) : nullptr; ++i) {
        const SupportedMacro *supported = technique_->FindSupportedMacro(name);
        const char *value = macros_->GetMacro(name);
        if (!supported || supported->label == "UnSupported" || supported->defaultValue == value) continue;
        ScopedChild macro(out, "Macro" + std::to_string(written++));
        out.WriteText("Key", name);
        out.WriteText("Val", value);
    }
}

bool Material::Save(ISerializer &out) const {
    ScopedChild element(out, "Material");
    out.WriteScalar(ParamValueType::Color, "Version", kVersion);
    out.WriteText("Name", displayName_);
    {
        ScopedChild animation(out, "AnimParam");
        out.WriteFloat("Speed", 1); // never read
    }
    SaveMacros(out);
    if (ScopedChild child(out, "Technique"); technique_) {
        out.WriteText("Type", "Effect");
        out.WriteText("TechName", technique_->GetKeyText());
    }
    if (table_) table_->Save(out, technique_->GetParamTable());
    WriteLighting(out, lighting_);
    {
        ScopedChild states(out, "RenderStates");
        out.WriteBool("LightingEnable", states_.lighting);
        out.WriteBool("SpecularEnable", states_.specular);
        out.WriteBool("VColorEnable", states_.vertexColor);
        out.WriteScalar(ParamValueType::UInt, "AlphaRef", states_.alphaRef);
        out.WriteScalar(ParamValueType::UInt, "AlphaVal", states_.alpha);
        out.WriteBool("CullBack", states_.cullBack);
        ScopedChild mode(out, "TransparentMode");
        out.WriteScalar(ParamValueType::UInt, "TransparentMode", uint32_t(ownMode_));
    }
    if (!isTexTransOn_) return true;
    ScopedChild stages(out, "TextureStageState");
    out.WriteBool("TextureTrans", true);
    for (uint32_t stage = 0; stage < kTexTransStages; ++stage) {
        ScopedChild child(out, kStageNames[stage]);
        (*transforms_)[stage].Save(out);
    }
    return true;
}

} // namespace kivo::render
