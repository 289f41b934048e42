#include "engine/world/track/Variable.h"

#include "engine/common/NumberText.h"
#include "engine/framework/Text.h"
#include "engine/utils/xml/XmlFields.h"
#include "engine/world/track/CurveXml.h"

namespace kivo::world {

namespace {

using utils::XmlDoc;

VariableType TypeNamed(std::string_view name) {
    using enum VariableType;
    static constexpr std::pair<std::string_view, VariableType> kTypes[] = {
        {"String", String},
        {"Vector", Vector},
        {"Color", Color},
        {"Real", Real},
        {"Bool", Bool},
        {"Rotation", Rotation},
        {"Integer", Integer},
        {"ColorKeyFrame", ColorKeyFrame},
        {"FloatKeyFrame", FloatKeyFrame},
        {"BoolKeyFrame", BoolKeyFrame},
        {"Enum", Enum},
        {"Direction", Direction},
    };
    for (const auto &[typeName, type] : kTypes)
        if (typeName == name) return type;
    return Unknown;
}

} // namespace

void Variable::Read(const XmlDoc &element, const XmlDoc &parent) {
    name_ = xml::String(element, "Name", "Unknown");
    Assign(xml::String(element, "Type", "Unknown"), xml::String(element, "Value", "Unknown"), parent, element);
}

void Variable::Parse(std::string name, std::string_view typeName, std::string_view value, const XmlDoc &parent) {
    name_ = std::move(name);
    Assign(typeName, value, parent, {});
}

void Variable::Assign(std::string_view typeName, std::string_view text, const XmlDoc &parent, const XmlDoc &ownKeys) {
    const auto readKeys = [&](auto &curve) {
        const XmlDoc named = text.empty() ? XmlDoc() : parent.FindChild(text);
        ReadCurve(named ? named : ownKeys, curve);
    };
    using enum VariableType;
    switch (type_ = TypeNamed(typeName)) {
    case String:
        value_.emplace<std::string>(text);
        break;
    case Vector:
        math3d::Vector3FromString(value_.emplace<math3d::Vector3>(), text);
        break;
    case Color:
        math3d::Color32FromString(value_.emplace<math3d::Color32>(), text);
        break;
    case Real:
        common::ReadNumber(text, value_.emplace<float>());
        break;
    case Bool:
        value_.emplace<bool>(sys::EqualsNoCase(text, "true"));
        break;
    case Rotation:
    case Direction:
        math3d::QuaternionFromString(value_.emplace<math3d::Quaternion>(), text);
        break;
    case Integer:
    case Enum:
        common::ReadNumber(text, value_.emplace<int32_t>());
        break;
    case ColorKeyFrame:
        readKeys(value_.emplace<ColorKeyCurve>());
        break;
    case FloatKeyFrame:
        readKeys(value_.emplace<KeyCurve>());
        break;
    case BoolKeyFrame:
        readKeys(value_.emplace<BoolCurve>());
        break;
    case Unknown:
        value_ = {};
        break;
    }
}

bool Variable::IsAnimated() const {
    const auto hasKeys = [](const auto &value) {
        if constexpr (requires { value.GetKeyCount(); }) return value.GetKeyCount() > 1;
        return false;
    };
    return std::visit(hasKeys, value_);
}

void ReadVariables(const XmlDoc &element, std::vector<Variable> &variables) {
    xml::ForEachChild(element, "Variables",
                      [&](const XmlDoc &child) { variables.emplace_back().Read(child, element); });
}

} // namespace kivo::world
