/*
 * Turns the text attributes of data files into typed values. Read and Parse both end in Assign,
 * which looks up the type name, stores the matching alternative of the variant and reports text
 * that does not fit. For the key-frame types, the text names an element that holds the keys. The
 * typed getters rely on type_ and value_ having been set together here.
 */
#include "engine/world/track/Variable.h"

#include "engine/common/NumberText.h"
#include "engine/utils/xml/XmlFields.h"
#include "engine/utils/xml/XmlValue.h"
#include "engine/world/track/CurveXml.h"

namespace kivo::world {

namespace {

using utils::XmlDoc;

constexpr const char *kUnknown = "Unknown"; // default for missing attributes

// The comparison is exact, including case. "Unknown" is not in the table, so a missing type and a
// misspelt one both end as Unknown.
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
    name_ = xml::String(element, "Name", kUnknown);
    Assign(xml::String(element, "Type", kUnknown), xml::String(element, "Value", kUnknown), parent, element);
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
    bool isFit = true;
    using enum VariableType;
    // Each case has to emplace the type that the getter for this VariableType reads, because Get
    // dereferences std::get_if without a check. Rotation and Direction share the quaternion, and
    // Integer and Enum the int32_t, so only type_ tells them apart.
    switch (type_ = TypeNamed(typeName)) {
    case String:
        value_.emplace<std::string>(text);
        break;
    case Vector:
        isFit = math3d::Vector3FromString(value_.emplace<math3d::Vector3>(), text).isWhole;
        break;
    case Color:
        isFit = math3d::Color32FromString(value_.emplace<math3d::Color32>(), text).isWhole;
        break;
    case Real:
        isFit = common::ReadNumber(text, value_.emplace<float>()).isWhole;
        break;
    case Bool:
        isFit = utils::XmlValue(text).Read(value_.emplace<bool>()).isWhole;
        break;
    case Rotation:
    case Direction:
        isFit = math3d::QuaternionFromString(value_.emplace<math3d::Quaternion>(), text).isWhole;
        break;
    case Integer:
    case Enum:
        isFit = common::ReadNumber(text, value_.emplace<int32_t>()).isWhole;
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
        // A missing type arrives here as kUnknown and is not reported, unlike a name that is not
        // in the table.
        if (typeName != kUnknown) ownKeys->Reject({}, "Type");
        break;
    }
    // Empty text is not reported. A missing number is, because Read passes "Unknown" in its place.
    if (!isFit && !text.empty()) ownKeys->Reject({}, "Value");
}

bool Variable::IsAnimated() const {
    const auto hasKeys = [](const auto &value) {
        // Constants and the empty state have no GetKeyCount, so they fall through to false.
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
