#pragma once

#include "engine/render/effect/IParamValue.h"

// Typed values as material files write them:
//
//   Bool       True, False
//   Int, UInt  -12
//   Color      255,16,32,48 for alpha, red, green, blue
//   Float      1.500000; what is nearer to zero than 0.0001 is written as zero, except in a Vector4
//   Vector2, Vector3, Vector4, Matrix    their floats, joined by commas
//
// A type without such a form gives the empty text and reads nothing.

namespace kivo::render {

std::string ScalarToString(ParamValueType type, uint32_t value);
std::string FloatsToString(ParamValueType type, std::span<const float> values);
// Also supports textures, which are written as their names, and strings.
std::string ValueToString(const ParamValue &value);

// Return false if the text is not exactly one such value. A number at the start of a field is used even if other text
// follows. A Float or a field without a number becomes 0. In all other cases, the output does not change.
bool ScalarFromString(ParamValueType type, std::string_view text, uint32_t &value);
bool FloatsFromString(ParamValueType type, std::string_view text, std::span<float> values);

} // namespace kivo::render
