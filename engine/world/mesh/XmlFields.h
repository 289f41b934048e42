/*
 * Small typed readers that turn XML attributes into plain values, and a loop over child elements.
 * A caller gets a usable value in every case, but cannot tell an absent attribute from one that
 * equals the fallback. The matrix reader relies on the string reader for its second attempt.
 */
#pragma once

#include "engine/math3d/Matrix.h"
#include "engine/math3d/TextForms.h"
#include "engine/utils/xml/XmlDoc.h"

#include <array>
#include <bit>

// An element's attributes as values; the last argument stands in for one that is missing or malformed.

namespace kivo::world::xml {

#define KIVO_XML_FIELD(T, Value)                                                                                       \
    inline Value T(const utils::XmlDoc &element, std::string_view name, Value fallback = {}) {                         \
        Value value;                                                                                                   \
        element->GetAttribute##T({}, name, value, fallback);                                                           \
        return value;                                                                                                  \
    }
KIVO_XML_FIELD(Bool, bool)
KIVO_XML_FIELD(Int, int32_t)
KIVO_XML_FIELD(UInt, uint32_t)
KIVO_XML_FIELD(Float, float)
KIVO_XML_FIELD(String, std::string)
#undef KIVO_XML_FIELD

inline math3d::Vector3 Vector3(const utils::XmlDoc &element, std::string_view name,
                               const math3d::Vector3 &fallback = {}) {
    math3d::Vector3 value;
    element.GetVector3({}, name, value, fallback);
    return value;
}

// The attribute is first read as an array, which counts only if it yields exactly 16 floats; with
// 15, its text is parsed instead. If that fails too, the whole fallback is returned, so partly
// filled floats never reach the caller.
inline math3d::Matrix Matrix(const utils::XmlDoc &element, std::string_view name, const math3d::Matrix &fallback) {
    constexpr size_t kLongestNumber = 99;
    std::array<float, 16> floats;
    const bool isRead = element->GetAttributeArray({}, name, floats) == floats.size() ||
                        math3d::FloatsFromString(floats, String(element, name), kLongestNumber);
    return isRead ? std::bit_cast<math3d::Matrix>(floats) : fallback;
}

// The children of the element's first child of that name; of the element itself for the empty name.
template <class Visit>
void ForEachChild(const utils::XmlDoc &element, std::string_view name, Visit visit) {
    // The count is taken once, before the loop, so `visit` must not add or remove children of this
    // list.
    const utils::XmlDoc list = element.FindChild(name);
    for (int i = 0, count = list->GetChildCount(); i < count; ++i) visit(list.GetChild({}, i));
}

} // namespace kivo::world::xml
