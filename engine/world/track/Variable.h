#pragma once

#include "engine/math3d/Quaternion.h"
#include "engine/world/track/KeyCurve.h"

#include <string>
#include <variant>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::world {

// Files use these names.
enum class VariableType : int32_t {
    String = 0,
    Vector = 1,
    Color = 2,
    Real = 3,
    Bool = 5,
    Rotation = 7,
    Integer = 8,
    ColorKeyFrame = 9,
    FloatKeyFrame = 10,
    BoolKeyFrame = 11,
    Enum = 12,
    Direction = 13,
    Unknown = 14,
};

// A named value of a data file, constant or changing over time. A plain value: copies share no data, numbers are stored
// without an allocation, and any thread can read it.
class Variable {
public:
    // Reads the attributes "Type", "Name" and "Value". `parent` is the element that contains "Variables". For a
    // key-frame variable, "Value" is the name of the child of `parent` with the keys. Without such a child, the keys
    // are the variable's own children.
    void Read(const utils::XmlDoc &element, const utils::XmlDoc &parent);
    void Parse(std::string name, std::string_view typeName, std::string_view value, const utils::XmlDoc &parent);

    const std::string &GetName() const { return name_; }
    VariableType GetType() const { return type_; }
    bool IsKeyFrame() const { return type_ >= VariableType::ColorKeyFrame && type_ <= VariableType::BoolKeyFrame; }
    bool IsAnimated() const; // has two keys or more

    // If the variable has another type, these return false and do not change `out`.
    bool GetString(std::string &out) const { return Get(VariableType::String, out); }
    bool GetVector(math3d::Vector3 &out) const { return Get(VariableType::Vector, out); }
    bool GetColor(math3d::Color32 &out) const { return Get(VariableType::Color, out); }
    bool GetReal(float &out) const { return Get(VariableType::Real, out); }
    bool GetBool(bool &out) const { return Get(VariableType::Bool, out); }
    bool GetRotation(math3d::Quaternion &out) const { return Get(VariableType::Rotation, out); }
    bool GetInteger(int32_t &out) const { return Get(VariableType::Integer, out); }
    bool GetEnum(int32_t &out) const { return Get(VariableType::Enum, out); }
    // Hot path.
    bool GetColorAt(math3d::Color32 &out, double time) const { return Sample(out, time); }
    bool GetFloatAt(float &out, double time) const { return Sample(out, time); }
    bool GetBoolAt(bool &out, double time) const { return Sample(out, time); }

private:
    template <class T>
    bool Get(VariableType type, T &out) const {
        if (type_ == type) out = *std::get_if<T>(&value_);
        return type_ == type;
    }
    template <class T>
    bool Sample(T &out, double time) const {
        const auto *curve = std::get_if<BasicKeyCurve<T>>(&value_);
        if (curve) out = curve->Sample(time);
        return curve != nullptr;
    }
    void Assign(std::string_view typeName, std::string_view text, const utils::XmlDoc &parent,
                const utils::XmlDoc &ownKeys);

    std::string name_;
    VariableType type_ = VariableType::Unknown;
    std::variant<std::monostate, std::string, math3d::Vector3, math3d::Color32, float, bool, math3d::Quaternion,
                 int32_t, ColorKeyCurve, KeyCurve, BoolCurve>
        value_;
};

// Appends a variable for each child of the element's child "Variables", also for those of an unknown type.
void ReadVariables(const utils::XmlDoc &element, std::vector<Variable> &variables);

} // namespace kivo::world
