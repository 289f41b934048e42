#include "engine/render/effect/Effect.h"

#include "engine/common/Hash.h"
#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/fx/Effect.h"
#include "engine/fx/EffectCompiler.h"
#include "engine/fx/EffectFactory.h"
#include "engine/render/effect/Annotations.h"
#include "engine/render/effect/EffectMgr.h"
#include "engine/render/effect/IncludeReader.h"
#include "engine/render/effect/ShaderMacroMgr.h"
#include "engine/render/effect/ShaderSemantics.h"
#include "engine/render/resource/TextureMgr.h"

namespace kivo::render {
namespace {

ParamValueType ToParamValueType(const fx::Param &param) {
    using enum ParamValueType;
    const uint32_t components = param.GetDimension1(), rows = param.GetDimension2();
    switch (param.GetType()) {
    case fx::ParamType::Int:
        return components == 1 && rows == 1 ? Int : None;
    case fx::ParamType::Float:
        if (rows > 1) return components != 4 ? FloatArray : rows == 4 ? Matrix : Vector4Array;
        return components == 1 ? Float : components == 2 ? Vector2 : components == 3 ? Vector3 : Vector4;
    case fx::ParamType::Texture:
        return Texture;
    case fx::ParamType::String:
        return String;
    default:
        return None;
    }
}

std::shared_ptr<const ParamUiDesc> ReadUiDesc(const fx::Annotation *annotations) {
    if (!FindAnnotation(annotations, "SasUiControl")) return nullptr;
    auto readFloat = [&](const char *name, float &out) {
        if (const std::optional<uint32_t> word = GetAnnotationWord(annotations, name)) {
            const bool isFloat = FindAnnotation(annotations, name)->GetType() == fx::ParamType::Float;
            out = isFloat ? std::bit_cast<float>(*word) : float(int32_t(*word));
        }
    };
    auto desc = std::make_shared<ParamUiDesc>();
    desc->control = GetAnnotationText(annotations, "SasUiControl", "None");
    desc->label = GetAnnotationText(annotations, "SasUiLabel", "");
    readFloat("SasUiMax", desc->max);
    readFloat("SasUiMin", desc->min);
    readFloat("SasUiStepsPower", desc->stepsPower);
    desc->steps = GetAnnotationWord(annotations, "SasUiSteps").value_or(0);
    desc->stride = GetAnnotationWord(annotations, "SasUiStride").value_or(0);
    return desc;
}

TexturePtr LoadInitialTexture(const fx::Annotation *annotations, int32_t mipLevels) {
    const char *file = GetAnnotationText(annotations, "TextureFile");
    if (!file) return nullptr;
    const uint32_t kind = GetAnnotationWord(annotations, "TextureType").value_or(0);
    return TextureMgr::Instance().CreateTexture(
        file, {.mipLevels = mipLevels,
               .kind = kind <= uint32_t(TextureKind::LUT) ? TextureKind(kind) : TextureKind::Unknown});
}

// The initial values of the parameters, as numbers. Draws overwrite them in the effect, and the factory returns the
// same effect more than once. So they are saved when the effect is seen for the first time.
using InitialValues = std::vector<std::vector<float>>;
std::shared_ptr<const InitialValues> GetInitialValues(const std::shared_ptr<fx::Effect> &effect) {
    static struct Memory {
        std::mutex lock;
        std::map<std::weak_ptr<fx::Effect>, std::shared_ptr<InitialValues>, std::owner_less<>> values;
    } &memory = *new Memory;

    std::lock_guard lock(memory.lock);
    std::erase_if(memory.values, [](const auto &entry) { return entry.first.expired(); });
    std::shared_ptr<InitialValues> &values = memory.values[effect];
    if (values) return values;
    values = std::make_shared<InitialValues>();
    for (const auto &param : effect->GetParams())
        if (auto &numbers = values->emplace_back(param->GetSize() / sizeof(float)); !numbers.empty())
            std::memcpy(numbers.data(), param->GetData().get(), numbers.size() * sizeof(float));
    return values;
}

} // namespace

static std::atomic<uint32_t> g_effectCount = 0;

Effect::Effect(const std::string &path, const IShaderMacro *macros)
    : SharedObject(ResType::Effect), macroId_(macros ? macros->GetKey() : 0),
      macroText_(macros ? macros->GetText() : std::string()),
      macros_(macros ? macros->Clone() : ShaderMacroMgr::CreateMacroSet()), number_(g_effectCount++),
      paramTable_(ParamTable::Create()) {
    SetName(common::SharedString(std::string_view(path)));
    SetNameKey(common::HashString(path.c_str()));
}

Effect::~Effect() = default;

void Effect::Release() {
    if (!DecRefUnlessLast()) EffectMgr::Instance().ReleaseEffect(*this);
}

// --- Loading

bool Effect::Compile(std::string_view source, const fx::DefineMap &defines) {
    const std::string path = GetName().c_str();
    const bool isDeviceHere = TextureMgr::CanUseDevice();
    if (!isDeviceHere) common::LogPrint(0, "Defer load effect %s", path.c_str());
    if (fx::EffectFactory &factory = fx::EffectFactory::Instance(); factory.behavior) {
        // If a device is passed, programs are loaded from the cache immediately.
        const bool takesPrograms = isDeviceHere && factory.behavior & fx::CacheReadPipeline;
        fxEffect_ =
            factory.CreateEffect(path, GetIncludeReader(), takesPrograms ? device::KivoDevice::Current() : nullptr,
                                 GetVertexSemanticNames(), defines);
    }
    if (!fxEffect_) {
        fx::EffectCompiler compiler(defines);
        compiler.SetPath(path);
        compiler.SetOpener(GetIncludeReader());
        fxEffect_ = compiler.Compile(source.data(), source.size(), nullptr, GetVertexSemanticNames());
    }
    if (!fxEffect_) {
        common::LogError("Effect file %s create error!", path.c_str());
        return false;
    }
    BuildParamTable();
    return true;
}

void Effect::BuildParamTable() {
    const std::string_view attributes = GetAnnotationText(GetGlobalAnnotations(), "SasEffectAttr", "");
    const int32_t mipLevels = attributes.find("MIPMAP_ENABLE=FALSE;") == attributes.npos ? kAllMipLevels : 1;
    const std::shared_ptr<const InitialValues> initialValues = GetInitialValues(fxEffect_);
    const bool hasDiffuseMap = fxEffect_->FindParamBySemantic("DiffuseMap");
    std::vector<ParamItem> items;
    for (uint32_t number = 1; number <= fxEffect_->GetParamCount(); ++number) {
        const fx::Param &param = *fxEffect_->GetParams()[number - 1];
        const fx::Annotation *annotations = param.GetAnnotations().get();
        ParamItem item{.name = param.GetName(),
                       .semantic = ShaderSemantics::GetId(param.GetSemantic()),
                       .type = ToParamValueType(param),
                       .count = std::max(param.GetDimension1() * param.GetDimension2(), 1u),
                       .id = number,
                       .uiDesc = ReadUiDesc(annotations)};
        if (item.name == kGlobalParameter || item.type == ParamValueType::None) continue;
        // Old effects have no semantics.
        if (!hasDiffuseMap && item.name == "Tex0" && !IsEngineSemantic(item.semantic))
            item.semantic = ShaderSemantic::DiffuseMap;
        items.push_back(std::move(item));
    }
    paramTable_->AddParams(std::move(items));

    for (int32_t position = 0; position < paramTable_->GetCount(); ++position) {
        const uint32_t index = paramTable_->GetItem(position)->id - 1;
        const std::vector<float> &numbers = (*initialValues)[index];
        ParamValue value = paramTable_->GetValue(position);
        if (value.GetType() == ParamValueType::Texture)
            value.SetTexture(
                LoadInitialTexture(fxEffect_->GetParams()[index]->GetAnnotations().get(), mipLevels).get());
        else if (value.GetType() == ParamValueType::Int)
            value.SetInt(std::bit_cast<int32_t>(numbers[0]));
        else
            value.SetFloats(numbers.data(), uint32_t(numbers.size()));
    }
}

void Effect::Unload() {
    fxEffect_.reset();
    paramTable_->ReleaseTextures();
}

// --- Queries

const fx::Annotation *Effect::GetGlobalAnnotations() const {
    const uint32_t number = fxEffect_ ? fxEffect_->FindParam(kGlobalParameter) : 0;
    return number ? fxEffect_->GetParams()[number - 1]->GetAnnotations().get() : nullptr;
}

const char *Effect::GetDescription() const { return GetAnnotationText(GetGlobalAnnotations(), "SasEffectDescription"); }

uint32_t Effect::GetTechniqueCount() const { return fxEffect_ ? fxEffect_->GetChildCount() : 0; }

const char *Effect::GetTechniqueName(uint32_t index) const {
    if (index >= GetTechniqueCount()) return nullptr;
    const std::string &name = fxEffect_->GetChild(index + 1)->GetName();
    return name.empty() ? nullptr : name.c_str();
}

const char *Effect::GetTechniqueAnnotation(uint32_t index, std::string_view name) const {
    if (index >= GetTechniqueCount()) return nullptr;
    return GetAnnotationText(fxEffect_->GetTechniqueAnnotations(index + 1).get(), name);
}

} // namespace kivo::render
