#pragma once

#include "engine/math3d/Color.h"
#include "engine/scriptmodules/MathValues.h"

// Parameter types that many of the world's bindings use.
namespace kivo::world {

// A vector with its own error message for anything else: VectorArg<"Invalid parameter!"> center.
template <python::Literal error>
using VectorArg = python::Arg<math3d::Vector3, error>;

// For colors and channels. Accepts any integer, and keeps the lowest 32 bits. Getters return a python::Long.
using Bits = python::Loose<uint32_t>;

// An attribute that only accepts an int, and keeps the lowest 32 bits.
struct FlagWord {
    static constexpr bool kIsQualified = true;
    uint32_t value;
};

// An integer from 0 to 255; any other is an OverflowError.
struct Byte {
    uint8_t value = 0;
};

// 0xAARRGGBB, or (red, green, blue) from 0 to 255 without alpha. Getters return the tuple.
struct ScriptColor {
    static constexpr bool kIsQualified = true;
    math3d::Color value;
};

// An attribute that takes (near, far).
struct ZRange {
    static constexpr bool kIsQualified = true;
    float zNear, zFar;
};

// (x, y), of any numbers.
struct NumberPair {
    static constexpr bool kIsQualified = true;
    math3d::Vector2 value;
};

// Replaces the alpha of `color` with the lowest 8 bits of `alpha`.
constexpr math3d::Color32 WithAlpha(math3d::Color32 color, uint32_t alpha) {
    return alpha << 24 | (color.value & 0xFFFFFF);
}

// Cuts off the fraction. Clamps values that do not fit an int, and returns 0 for NaN.
int32_t TruncateToInt(float number);

} // namespace kivo::world

namespace kivo::python {

template <>
struct Value<world::FlagWord> {
    static world::FlagWord Read(PyObject *value, const char *error) {
        detail::RequireType(PyInt_Check(value), error, "an int is required!");
        return {uint32_t(PyInt_AS_LONG(value))};
    }
};

template <>
struct Value<world::ZRange> {
    static world::ZRange Read(PyObject *value, const char *error);
};

template <>
struct Value<world::NumberPair> {
    static PyObject *Make(const world::NumberPair &pair);
    static world::NumberPair Read(PyObject *value, const char *error);
};

template <>
struct Value<world::Byte> {
    static constexpr char kFormat[] = "b";
    using Slot = detail::PlainSlot<world::Byte, unsigned char>;
};

template <>
struct Value<world::ScriptColor> {
    static constexpr char kFormat[] = "O";
    using Slot = detail::ObjectSlot<Value, world::ScriptColor>;
    static PyObject *Make(const world::ScriptColor &color);
    static world::ScriptColor Read(PyObject *value, const char *error);
};

} // namespace kivo::python
