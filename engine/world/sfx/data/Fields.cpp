/*
 * Implements the readers behind the field tables. ReadFields goes through a table and each entry
 * calls the Read overload for the type of its member, which writes straight into the record.
 * Numbers, strings and vectors come from attributes, curves and shader components from child
 * elements. Input that cannot be used leaves the member as it was, while numbers outside their
 * range are clamped and logged with the name of the file being loaded.
 */
#include "engine/world/sfx/data/Fields.h"

#include "engine/common/NumberText.h"
#include "engine/common/log/LogOnce.h"
#include "engine/utils/xml/XmlFields.h"
#include "engine/world/sfx/SfxFileChain.h"
#include "engine/world/sfx/data/SfxShaderComponent.h"
#include "engine/world/track/CurveXml.h"

namespace kivo::world::fields {

using utils::XmlDoc;

namespace {

template <class Number>
void ClampToRange(std::string_view name, Number &value, const Rule &rule) {
    // Comparing as double keeps 32-bit integers exact, and they all fit into the default range of
    // +/- FLT_MAX. NaN would fail this test and become the maximum, so the float reader filters it
    // out first.
    if (double(value) >= rule.min && double(value) <= rule.max) return;
    const auto cut = Number(double(value) < rule.min ? rule.min : rule.max);
    common::LogWarning("Sfx file %s: %.*s %g is out of range, using %g",
                       SfxFileChain::GetInnermost(SfxFileChain::kLoading), int(name.size()), name.data(), double(value),
                       double(cut));
    value = cut;
}

template <class Curve>
void ReadChildCurve(const XmlDoc &element, std::string_view name, Curve &curve) {
    // The curve is emptied only if the child exists. The file's keys therefore replace a default
    // curve instead of being added to it.
    if (const XmlDoc child = element.FindChild(name)) ReadCurve(child, curve = {});
}

} // namespace

void Read(const XmlDoc &element, std::string_view name, bool &value, const Rule &) {
    element->GetAttributeBool({}, name, value, bool(value));
}

void Read(const XmlDoc &element, std::string_view name, int32_t &value, const Rule &rule) {
    element->GetAttributeInt({}, name, value, int32_t(value));
    ClampToRange(name, value, rule);
}

void Read(const XmlDoc &element, std::string_view name, uint32_t &value, const Rule &rule) {
    element->GetAttributeUInt({}, name, value, uint32_t(value));
    ClampToRange(name, value, rule);
}

void Read(const XmlDoc &element, std::string_view name, float &value, const Rule &rule) {
    float number;
    // NAN marks a missing value, so the default is neither multiplied nor clamped and must already
    // be in the final unit, such as radians.
    element->GetAttributeFloat({}, name, number, NAN);
    if (!std::isfinite(number *= rule.factor)) return;
    // The factor has been applied by now, so the limits of a rule are in the unit of the result.
    ClampToRange(name, value = number, rule);
}

void Read(const XmlDoc &element, std::string_view name, std::string &value, const Rule &rule) {
    element->GetAttributeString({}, name, value, value);
    if (value.size() > rule.longest) value.resize(rule.longest);
}

void Read(const XmlDoc &element, std::string_view name, math3d::Vector3 &value, const Rule &rule) {
    math3d::Vector3 vector;
    element.GetVector3({}, name, vector, value);
    // One test covers all three components, since a NaN or an infinity in one of them spoils the
    // sum. Components too large to be squared are rejected as well.
    if (!std::isfinite(vector.Dot(vector))) return;
    value = !rule.isDirection ? vector : vector.IsZero() ? math3d::Vector3{0, 1, 0} : vector.Normalized();
}

void Read(const XmlDoc &element, std::string_view name, KeyCurve &value, const Rule &rule) {
    ReadChildCurve(element, name, value);
    // Checked after reading, so a default curve with keys also satisfies the rule.
    if (rule.isNeeded && value.GetKeyCount() == 0)
        common::WarnOnce(std::string("Sfx file ") + SfxFileChain::GetInnermost(SfxFileChain::kLoading) + ": a " +
                         xml::Name(element) + " shows nothing without " + std::string(name));
}

void Read(const XmlDoc &element, std::string_view name, ColorKeyCurve &value, const Rule &) {
    ReadChildCurve(element, name, value);
}

void Read(const XmlDoc &element, std::string_view name, VectorKeyCurve &value, const Rule &) {
    ReadChildCurve(element, name, value);
}

void Read(const XmlDoc &element, std::string_view name, SfxShaderComponent &value, const Rule &) {
    // Looks at the record's element, not at the component, so one such child keeps all shader
    // components of the record at their defaults.
    if (element.FindChild("VariableProps")) return common::LogError("sfx version too old!");
    const XmlDoc component = element.FindChild(name);
    if (!component) return;
    ReadVariables(component.FindChild("Uniforms"), value.uniforms);
    ReadVariables(component.FindChild("Macros"), value.macros);
}

void ReadFields(const XmlDoc &element, std::initializer_list<Field> fields) {
    for (const Field &field : fields) field.ReadFrom(element);
}

FloatListRead ReadFloatList(std::string_view text, std::span<float> out) {
    FloatListRead list = {.isWhole = true};
    for (float number; list.count < out.size();) {
        const size_t comma = text.find(',');
        const common::ValueRead read = common::ReadNumber(text.substr(0, comma), number);
        // The text has not moved on yet, so the malformed part is still in it and fails the check
        // after the loop. "1,2,x" stores 1 and 2 and is not whole.
        if (!read || !std::isfinite(number)) break;
        out[list.count++] = number;
        list.isWhole &= read.isWhole;
        text = comma == text.npos ? std::string_view() : text.substr(comma + 1);
    }
    // Numbers that no longer fit into the output also count as a rest: "1,2,3" read into two
    // floats is not whole.
    list.isWhole &= text.find_first_not_of(' ') == text.npos;
    return list;
}

void ReadFloatList(const XmlDoc &element, std::string_view name, std::span<float> out) {
    const auto text = ReadField<std::string>(element, name);
    // Missing or empty text is not an error. A rejected list still leaves the numbers before the
    // malformed one in the output.
    if (!text.empty() && !ReadFloatList(text, out).isWhole) element->Reject({}, name);
}

} // namespace kivo::world::fields
