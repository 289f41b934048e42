/*
 * Converts parameter values to text and back. A scalar travels as a 32-bit word whose bits are
 * read according to its type, while vectors and matrices travel as floats. CountFloats decides
 * which types take the float path, and its 0 for other types makes reading fail. ValueToString
 * chooses between the two writers for a stored value.
 */
#include "engine/render/effect/ValueText.h"

#include "engine/common/NumberText.h"
#include "engine/math3d/Color.h"
#include "engine/math3d/TextForms.h"
#include "engine/utils/xml/XmlValue.h"

#include <array>
#include <bit>

namespace kivo::render {
namespace {

using enum ParamValueType;

// The number of floats in vectors and matrices. 0 for other types.
size_t CountFloats(ParamValueType type) { return GetElementCount(type, 0); }

// An empty text means that no number has been added yet, so the comma goes between numbers and not
// before the first.
template <class Number, size_t count>
std::string Join(const std::array<Number, count> &numbers) {
    std::string text;
    for (Number number : numbers) (text += text.empty() ? "" : ",") += common::NumberText(number).View();
    return text;
}

} // namespace

std::string ScalarToString(ParamValueType type, uint32_t value) {
    switch (type) {
    case Bool:
        return value ? "True" : "False";
    case Int:
        // The cast brings back the sign: the word 0xFFFFFFF4 is written as -12.
        return std::to_string(int32_t(value));
    case UInt:
        return std::to_string(value);
    case Color:
        // Alpha is in the top byte, so 0xFF102030 becomes 255,16,32,48.
        return Join(std::array{value >> 24, value >> 16 & 255, value >> 8 & 255, value & 255});
    case Float:
        // The word holds the bits of the float, not a whole number: 0x3FC00000 is 1.5.
        return math3d::FloatsToString(std::array{std::bit_cast<float>(value)});
    default:
        return {};
    }
}

std::string FloatsToString(ParamValueType type, std::span<const float> values) {
    // Must come before the accesses below, which take the needed floats without another check.
    // Extra floats are ignored.
    if (values.size() < CountFloats(type)) return {};
    if (type == Vector4) return Join(std::array{values[0], values[1], values[2], values[3]});
    return math3d::FloatsToString(values.first(CountFloats(type)));
}

std::string ValueToString(const ParamValue &value) {
    if (const ITexture *texture = value.GetTexture()) return texture->GetName();
    if (const char *text = value.GetString()) return text;
    // Passes all 16 floats on; FloatsToString uses only the leading ones that the type needs.
    if (std::array<float, 16> floats; CountFloats(value.GetType()) && value.GetFloats(floats.data(), value.GetCount()))
        return FloatsToString(value.GetType(), floats);
    uint32_t word = 0;
    if (value.GetBytes().size() == sizeof word) std::memcpy(&word, value.GetBytes().data(), sizeof word);
    return ScalarToString(value.GetType(), word);
}

bool ScalarFromString(ParamValueType type, std::string_view text, uint32_t &value) {
    switch (type) {
    case Bool: {
        // Read into a local, so that a failure leaves the output as it was.
        bool on;
        if (!utils::XmlValue(text).Read(on)) return false;
        value = on;
        return true;
    }
    case Int:
    case UInt:
        return common::ReadNumber(text, value).isWhole;
    case Color: {
        math3d::Color32 color;
        const common::ValueRead read = math3d::Color32FromString(color, text);
        // Stored even if more text follows the color. The result is still false then, because
        // isWhole is stricter than the test here.
        if (read) value = color.value;
        return read.isWhole;
    }
    case Float: {
        // Starts at 0 and is stored whatever the result is, which is why a Float without a number
        // becomes 0.
        double number = 0;
        const common::ValueRead read = common::ReadNumber(text, number);
        value = std::bit_cast<uint32_t>(float(number));
        return read.isWhole;
    }
    default:
        return false;
    }
}

bool FloatsFromString(ParamValueType type, std::string_view text, std::span<float> values) {
    const size_t count = CountFloats(type);
    // A Vector4 field may be as long as the whole text; the other types have fixed limits.
    const size_t maxField = type == Vector4 ? text.size() : type == Vector3 ? 63 : 19;
    // The size is tested before first(count), which must not ask for more floats than the span
    // has.
    return count && count <= values.size() && math3d::FloatsFromString(values.first(count), text, maxField).isWhole;
}

} // namespace kivo::render
