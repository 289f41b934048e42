#pragma once

#include "engine/common/SharedString.h"
#include "engine/math3d/Angles.h"
#include "engine/utils/xml/XmlDoc.h"
#include "engine/world/track/KeyCurve.h"

#include <cfloat>
#include <initializer_list>

// Reads the fields of effect records. A record's Load is a table of field names, members and rules:
//
//     ReadFields(element, {{"Width", width}, {"TwistAngle", twistAngle, kDegrees}, {"ColorFrame", colorFrame}});
//
// The type of the member decides how the field is read. The member's initial value is the default, which stays if the
// field is missing, malformed or not finite.

namespace kivo::world {

struct SfxShaderComponent;

namespace fields {

struct Rule {
    float factor = 1;                    // for floats: multiplies the value
    float min = -FLT_MAX, max = FLT_MAX; // for numbers: clamps the value, with a warning
    size_t longest = 259;                // for strings: cuts the text to this length
    bool isDirection = false;            // for vectors: normalizes the value; 0,0,0 becomes 0,1,0
    bool isNeeded = false;               // for curves: warns that the record shows nothing without keys
};

constexpr Rule Times(float factor) { return {.factor = factor}; }
constexpr Rule Within(float min, float max) { return {.min = min, .max = max}; }
constexpr Rule Longest(size_t length) { return {.longest = length}; }
inline constexpr Rule kDegrees = Times(math3d::kRadiansPerDegree);
inline constexpr Rule kDirection = {.isDirection = true};
inline constexpr Rule kNeeded = {.isNeeded = true};
inline constexpr Rule kAnyLength = Longest(SIZE_MAX);

void Read(const utils::XmlDoc &element, std::string_view name, bool &value, const Rule &);
void Read(const utils::XmlDoc &element, std::string_view name, int32_t &value, const Rule &rule);
void Read(const utils::XmlDoc &element, std::string_view name, uint32_t &value, const Rule &rule);
void Read(const utils::XmlDoc &element, std::string_view name, float &value, const Rule &rule);
void Read(const utils::XmlDoc &element, std::string_view name, std::string &value, const Rule &rule);
void Read(const utils::XmlDoc &element, std::string_view name, math3d::Vector3 &value, const Rule &rule);
// These read child elements, not attributes.
void Read(const utils::XmlDoc &element, std::string_view name, KeyCurve &value, const Rule &rule);
void Read(const utils::XmlDoc &element, std::string_view name, ColorKeyCurve &value, const Rule &);
void Read(const utils::XmlDoc &element, std::string_view name, VectorKeyCurve &value, const Rule &);
void Read(const utils::XmlDoc &element, std::string_view name, SfxShaderComponent &value, const Rule &);

template <class Enum>
requires std::is_enum_v<Enum>
void Read(const utils::XmlDoc &element, std::string_view name, Enum &value, const Rule &rule) {
    auto number = int32_t(value);
    Read(element, name, number, rule);
    value = Enum(number);
}

class Field {
public:
    template <class T>
    Field(std::string_view name, T &member, const Rule &rule = kNoRule)
        : name_(name), member_(&member), rule_(rule), read_(ReadAs<T>) {}

    void ReadFrom(const utils::XmlDoc &element) const { read_(*this, element); }

private:
    static constexpr Rule kNoRule = {};

    template <class T>
    static void ReadAs(const Field &field, const utils::XmlDoc &element) {
        Read(element, field.name_, *static_cast<T *>(field.member_), field.rule_);
    }

    std::string_view name_;
    void *member_;
    const Rule &rule_; // a field lives only within the call that reads it
    void (*read_)(const Field &, const utils::XmlDoc &);
};

// Reads the fields in this order.
void ReadFields(const utils::XmlDoc &element, std::initializer_list<Field> fields);

// Reads a single field, for values that the record does not store as they are.
template <class T>
T ReadField(const utils::XmlDoc &element, std::string_view name, T fallback = {}, const Rule &rule = {}) {
    Read(element, name, fallback, rule);
    return fallback;
}

// Reads numbers separated by commas, up to the first malformed one.
struct FloatListRead {
    size_t count = 0;
    bool isWhole = false; // the text contains nothing else
};
FloatListRead ReadFloatList(std::string_view text, std::span<float> out);
void ReadFloatList(const utils::XmlDoc &element, std::string_view name, std::span<float> out);

} // namespace fields
} // namespace kivo::world
