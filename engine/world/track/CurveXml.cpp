/*
 * Adds the children of an XML element to a curve as keys. The overloads differ only in how they
 * read a value; ReadKeys does the rest. AddKey sorts by time, so children may come in any order,
 * and a later one replaces an earlier one with the same time.
 */
#include "engine/world/track/CurveXml.h"

#include "engine/utils/xml/XmlFields.h"

namespace kivo::world {

namespace {

using utils::XmlDoc;

template <class Value, class ReadValue>
void ReadKeys(const XmlDoc &element, BasicKeyCurve<Value> &curve, ReadValue readValue) {
    if (!element) return;
    curve.changeType = ChangeType(xml::Int(element, "ChangeType"));
    const int count = element->GetChildCount();
    curve.Reserve(size_t(curve.GetKeyCount() + count));
    for (int i = 0; i < count; ++i) {
        const XmlDoc key = element.GetChild({}, i);
        curve.AddKey(xml::Float(key, "Time"), readValue(key));
    }
}

} // namespace

void ReadCurve(const XmlDoc &element, KeyCurve &curve) {
    ReadKeys(element, curve, [](const XmlDoc &key) {
        const float value = xml::Float(key, "Value", 1);
        // AddKey checks only the time, so a value that is NaN or infinite is replaced here.
        return std::isfinite(value) ? value : 1;
    });
}

void ReadCurve(const XmlDoc &element, BoolCurve &curve) {
    ReadKeys(element, curve, [](const XmlDoc &key) { return xml::Bool(key, "Value"); });
}

void ReadCurve(const XmlDoc &element, ColorKeyCurve &curve) {
    ReadKeys(element, curve, [](const XmlDoc &key) { return xml::Color32(key, "Value"); });
}

void ReadCurve(const XmlDoc &element, VectorKeyCurve &curve) {
    ReadKeys(element, curve, [](const XmlDoc &key) { return xml::Vector3(key, "Value"); });
}

} // namespace kivo::world
