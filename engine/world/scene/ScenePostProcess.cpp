// The renderer's post-process stages, as a file sets them.

#include "engine/common/NumberText.h"
#include "engine/common/log/LogPrint.h"
#include "engine/game/ResourceFiles.h"
#include "engine/render/IRenderer.h"
#include "engine/render/material/IMaterial.h"
#include "engine/render/material/IParamTable.h"
#include "engine/utils/xml/XmlFields.h"
#include "engine/world/scene/Scene.h"

namespace kivo::world {

using common::g_interfaces;
using utils::XmlDoc;

namespace {

void SetStageParam(render::IMaterial &material, const std::string &key, const std::string &text) {
    using enum render::ParamValueType;
    constexpr std::string_view kTrue = "\xD5\xE6"; // the editor's word for it, in GBK
    if (!material.GetParamTable()) return;
    render::ParamValue value = (*material.GetParamTable())[key];
    int32_t whole = text == kTrue; // the bools of effects are ints
    float number = 0;
    switch (value.GetType()) {
    case Bool:
        value.SetBool(text == kTrue);
        break;
    case Int:
        common::ReadNumber(text, whole), value.SetInt(whole);
        break;
    case Float:
        common::ReadNumber(text, number), value.SetFloat(number);
        break;
    case Texture:
        material.SetTextureFile(key.c_str(), text.c_str());
        break;
    default:
        break;
    }
}

// The stages stand in the root, or in an element of their own there. What a stage has inside are its parameters, each
// with a key.
XmlDoc FindStages(const XmlDoc &root) {
    const XmlDoc first = root.GetChild({}, 0), inner = first.GetChild({}, 0);
    return inner && !inner->HasAttribute({}, "Key") ? first : root;
}

} // namespace

void Scene::LoadPostProcess(const char *path) {
    const XmlDoc document = game::LoadXmlDocument(path);
    if (!document) return common::LogError("load postprocess error %s", path);
    render::IRenderer &renderer = *g_interfaces.renderer;
    xml::ForEachChild(FindStages(document), {}, [&](const XmlDoc &element) {
        const std::string stage = xml::Name(element);
        renderer.SetPostProcessActive(stage, xml::Bool(element, "active"), 1);
        xml::ForEachChild(element, {}, [&](const XmlDoc &param) {
            for (int32_t i = 0; i < renderer.GetPostProcessMaterialCount(stage); ++i)
                if (render::IMaterial *material = renderer.GetPostProcessMaterial(stage, i))
                    SetStageParam(*material, xml::String(param, "Key"), xml::String(param, "Val"));
        });
    });
}

} // namespace kivo::world
