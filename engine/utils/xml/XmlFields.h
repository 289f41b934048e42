#pragma once

#include "engine/math3d/Color.h"
#include "engine/math3d/Matrix.h"
#include "engine/math3d/TextForms.h"
#include "engine/utils/xml/XmlDoc.h"

#include <array>
#include <bit>
#include <vector>

// Functions that return the attributes of an element. The last argument is the default for a missing or malformed one.

namespace kivo::xml {

// Returns the name of the element, for documents that use names as data.
inline std::string Name(const utils::XmlDoc &element) {
    char name[256];
    element->GetName(name, {});
    return name;
}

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

// Reads an enum value from `first` to `last`. Any other value is reported as a mistake, but still returned.
inline int32_t Kind(const utils::XmlDoc &element, std::string_view name, int32_t first, int32_t last,
                    int32_t fallback = 0) {
    const int32_t kind = Int(element, name, fallback);
    if (kind < first || kind > last) element->Reject({}, name);
    return kind;
}

inline math3d::Vector3 Vector3(const utils::XmlDoc &element, std::string_view name,
                               const math3d::Vector3 &fallback = {}) {
    math3d::Vector3 value;
    element.GetVector3({}, name, value, fallback);
    return value;
}

inline math3d::Vector2 Vector2(const utils::XmlDoc &element, std::string_view name,
                               const math3d::Vector2 &fallback = {}) {
    math3d::Vector2 value;
    element.GetVector2({}, name, value, fallback);
    return value;
}

// Reads an array of exactly `count` floats, or text with at least that many numbers.
template <size_t count>
std::array<float, count> Floats(const utils::XmlDoc &element, std::string_view name,
                                const std::array<float, count> &fallback = {}) {
    constexpr size_t kMaxNumberLength = 99;
    std::array<float, count> floats;
    if (const size_t stored = element->binary ? element->GetAttributeArray({}, name, floats) : 0) {
        if (stored != count) element->Reject({}, name);
        return stored == count ? floats : fallback;
    }
    char text[count * (kMaxNumberLength + 1)];
    element->GetAttributeString({}, name, text, {});
    const common::ValueRead read = math3d::FloatsFromString(floats, text, kMaxNumberLength);
    if (*text && !read.isWhole) element->Reject({}, name, count);
    return read ? floats : fallback;
}

inline math3d::Matrix Matrix(const utils::XmlDoc &element, std::string_view name,
                             const math3d::Matrix &fallback = {
                                 {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}}) {
    return std::bit_cast<math3d::Matrix>(Floats(element, name, std::bit_cast<std::array<float, 16>>(fallback)));
}

// Four floats, red first.
inline math3d::Color Color(const utils::XmlDoc &element, std::string_view name,
                           const math3d::Color &fallback = {1, 1, 1, 1}) {
    return std::bit_cast<math3d::Color>(Floats(element, name, std::bit_cast<std::array<float, 4>>(fallback)));
}

// Four whole numbers, alpha first.
inline math3d::Color32 Color32(const utils::XmlDoc &element, std::string_view name,
                               math3d::Color32 fallback = 0xFFFFFFFF) {
    math3d::Color32 value;
    element.GetColor32({}, name, value, fallback);
    return value;
}

// Visits the children of the element's first child with this name. With an empty name, visits the element's own
// children.
template <class Visit>
void ForEachChild(const utils::XmlDoc &element, std::string_view name, Visit visit) {
    const utils::XmlDoc list = element.FindChild(name);
    // Collect all children first, because a text document finds them by index fast only if no other element's children
    // are requested in between.
    std::vector<utils::XmlDoc> children(size_t(list->GetChildCount()));
    for (int i = 0; utils::XmlDoc & child : children) child = list.GetChild({}, i++);
    for (const utils::XmlDoc &child : children) visit(child);
}

// Returns the results of `read` for each of these children.
template <class Read>
auto ReadEach(const utils::XmlDoc &element, std::string_view name, Read read) {
    std::vector<std::invoke_result_t<Read, const utils::XmlDoc &>> values;
    values.reserve(size_t(element->GetChildCount(name)));
    ForEachChild(element, name, [&](const utils::XmlDoc &child) { values.push_back(read(child)); });
    return values;
}

// Returns the child with this name, or the root itself if it has this name.
inline utils::XmlDoc FindTop(const utils::XmlDoc &root, std::string_view name) {
    if (utils::XmlDoc child = root.FindChild(name)) return child;
    return Name(root) == name ? root : utils::XmlDoc();
}

} // namespace kivo::xml
