/*
 * Converts ranges, pairs, and colors between Python objects and the types that the world's
 * bindings use. Each Read turns a script's value into one of these types, and each Make builds a
 * tuple for a getter. Color channels pass through TruncateToInt on their way out, so that odd
 * values still give a defined int.
 */
#include "engine/world/script/ScriptValues.h"

#include "engine/world/objects/Transitions.h"

#include <algorithm>
#include <cmath>

namespace kivo {

int32_t world::TruncateToInt(float number) {
    // Clamps as double because float cannot represent INT32_MAX: it would round up to 2147483648,
    // which overflows the cast. A clamp does not remove NaN, hence the separate test.
    return std::isnan(number) ? 0 : int32_t(std::clamp<double>(number, INT32_MIN, INT32_MAX));
}

namespace python {

using world::ScriptColor;

world::ZRange Value<world::ZRange>::Read(PyObject *value, const char *) {
    // Gives a tuple of the wrong length its own message before the general reading of pairs.
    if (PyTuple_Check(value) && PyTuple_GET_SIZE(value) != 2) Raise(PyExc_TypeError, "tuple size must be 2!");
    const auto [zNear, zFar] = ReadValue<std::pair<float, float>>(value);
    return {zNear, zFar};
}

PyObject *Value<world::NumberPair>::Make(const world::NumberPair &pair) {
    return MakeTuple(pair.value.x, pair.value.y).Release();
}

world::NumberPair Value<world::NumberPair>::Read(PyObject *value, const char *) {
    const auto [x, y] = ReadValue<std::array<Loose<float>, 2>>(value);
    return {{x, y}};
}

PyObject *Value<ScriptColor>::Make(const ScriptColor &color) {
    // Cuts off rather than rounds: 0.5 becomes 127.5 and then 127. Shares above 1 are not limited,
    // so 2.0 gives 510.
    const auto channel = [](float share) { return world::TruncateToInt(share * 255); };
    return MakeTuple(channel(color.value.r), channel(color.value.g), channel(color.value.b)).Release();
}

ScriptColor Value<ScriptColor>::Read(PyObject *value, const char *) {
    // Reading 64 bits first keeps larger integers from failing; 0x1FF00FF00 is cut to 0xFF00FF00.
    // A tuple has no alpha, so its color gets 0.
    if (PyInt_Check(value) || PyLong_Check(value)) return {world::ToColor(uint32_t(ReadValue<uint64_t>(value)))};
    const auto [r, g, b] = ReadValue<std::array<Loose<float>, 3>>(value, "a dword or tuple is required!");
    return {{r / 255, g / 255, b / 255, 0}};
}

} // namespace python

} // namespace kivo
