#include "engine/world/scene/ScenePostProcess.h"

#include "engine/common/NumberText.h"
#include "engine/common/log/LogPrint.h"
#include "engine/game/ResourceFiles.h"
#include "engine/render/IRenderer.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/utils/xml/Diagnostics.h"
#include "engine/utils/xml/XmlFields.h"

namespace kivo::world {

using common::g_interfaces;
using render::IMaterial, render::ParamValue, render::RuntimeParamValue, render::StageOverride;
using utils::XmlDoc;

namespace {

// Converts a string to the value of a parameter.
struct ParamText {
    ParamText(render::ParamValueType type, const std::string &text) {
        using enum render::ParamValueType;
        constexpr std::string_view kTrue = "\xD5\xE6", kFalse = "\xBC\xD9"; // the editor's words, in GBK
        const bool isTrue = text == kTrue, isFalse = text == kFalse || text == "false";
        if (type == Bool || type == Int) { // the bools of effects are ints
            whole = isTrue;
            isFit = isTrue || isFalse || common::ReadNumber(text, whole).isWhole;
            if (type == Bool) isFit &= std::exchange(whole, isTrue) == int32_t(isTrue);
        } else if (type == Float) {
            isFit = common::ReadNumber(text, number).isWhole;
        } else {
            isFit = type == Texture;
        }
    }

    int32_t whole = 0;
    float number = 0;
    bool isFit;
};

// Rejects parameters that an active stage does not have, and values that do not fit.
void Check(const std::string &name, const XmlDoc &stage) {
    const render::IRenderer &renderer = *g_interfaces.renderer;
    // This compiles the shaders while the scene is loading, and not when it is first shown.
    const int32_t count = renderer.GetPostProcessMaterialCount(name);
    if (count == 0) return stage->Reject({}, {});
    xml::ForEachChild(stage, {}, [&](const XmlDoc &param) {
        const std::string key = xml::String(param, "Key"), text = xml::String(param, "Val");
        bool isKnown = false, isFit = true;
        for (int32_t i = 0; i < count; ++i) {
            IMaterial *material = renderer.GetPostProcessMaterial(name, i);
            if (!material || !material->GetParamTable()) return; // already logged when its effect was read
            const ParamValue value = (*material->GetParamTable())[key];
            if (!value) continue;
            isKnown = true;
            isFit &= ParamText(value.GetType(), text).isFit;
        }
        if (!isKnown) param->Reject({}, "Key");
        if (!isFit) param->Reject({}, "Val");
    });
}

void WriteParam(IMaterial &material, const std::string &key, const std::string &text) {
    using enum render::ParamValueType;
    ParamValue value = (*material.GetParamTable())[key];
    const ParamText read(value.GetType(), text);
    switch (value.GetType()) {
    case Bool:
        value.SetBool(read.whole);
        break;
    case Int:
        value.SetInt(read.whole);
        break;
    case Float:
        value.SetFloat(read.number);
        break;
    case Texture:
        material.SetTextureFile(key.c_str(), text.c_str());
        break;
    default:
        break;
    }
}

std::unique_ptr<RuntimeParamValue> Copy(const std::string &key, const ParamValue &value) {
    auto copy = std::make_unique<RuntimeParamValue>(key, value.GetType(), value.GetCount());
    copy->Assign(value);
    return copy;
}

// Returns the element that contains the stages: the root, or a child of the root. The elements inside a stage are its
// parameters.
XmlDoc FindStages(const XmlDoc &root) {
    const XmlDoc first = root.GetChild({}, 0), inner = first.GetChild({}, 0);
    const bool isStage =
        !inner || first->HasAttribute({}, "active") || inner->HasAttribute({}, "Key") || inner->HasAttribute({}, "Val");
    return isStage ? root : first;
}

} // namespace

void ScenePostProcess::Load(const char *path) {
    const XmlDoc document = game::LoadXmlDocument(path);
    if (!document) return common::LogError("load postprocess error %s", path);
    xml::ForEachChild(FindStages(document), {}, [&](const XmlDoc &element) {
        const std::string name = xml::Name(element);
        Stage &stage = stages_[name];
        stage.isActive = xml::Bool(element, "active");
        xml::ForEachChild(element, {}, [&](const XmlDoc &param) {
            stage.params[xml::String(param, "Key")] = xml::String(param, "Val");
        });
        if (stage.isActive) Check(name, element);
        if (isShown_) Apply(name, stage);
    });
    xml::LogDiagnostics("Post-process file", path, document);
}

void ScenePostProcess::Show(bool on) {
    isShown_ = on;
    if (on) {
        for (const auto &[name, stage] : stages_) Apply(name, stage);
        return;
    }
    for (const Change &change : changes_) change.Undo();
    changes_.clear();
    for (const auto &[name, stage] : stages_)
        g_interfaces.renderer->OverridePostProcess(name, StageOverride::Scene, {});
}

void ScenePostProcess::Apply(const std::string &name, const Stage &stage) {
    render::IRenderer &renderer = *g_interfaces.renderer;
    renderer.OverridePostProcess(name, StageOverride::Scene, stage.isActive);
    for (int32_t i = 0; i < renderer.GetPostProcessMaterialCount(name); ++i)
        if (IMaterial *material = renderer.GetPostProcessMaterial(name, i); material && material->GetParamTable())
            for (const auto &[key, text] : stage.params) SetParam(*material, key, text);
}

void ScenePostProcess::SetParam(IMaterial &material, const std::string &key, const std::string &text) {
    const ParamValue value = (*material.GetParamTable())[key];
    if (!value) return;
    auto change = std::ranges::find_if(changes_, [&](const Change &known) { return known.IsOf(material, key); });
    if (change == changes_.end()) change = changes_.emplace(changes_.end(), material, key, value);
    WriteParam(material, key, text);
    change->after = Copy(key, (*material.GetParamTable())[key]);
}

ScenePostProcess::Change::Change(IMaterial &material, const std::string &key, const ParamValue &value)
    : material(Hold(&material)), key(key), before(Copy(key, value)) {}

void ScenePostProcess::Change::Undo() const {
    if (!material->GetParamTable()) return;
    ParamValue value = (*material->GetParamTable())[key];
    if (!std::ranges::equal(value.GetBytes(), after->GetBytes())) return; // a script has changed it
    if (value.GetType() == render::ParamValueType::Texture)
        material->SetTexture(key.c_str(), before->GetTexture());
    else
        value.Assign(*before);
}

} // namespace kivo::world
