#pragma once

#include "engine/common/NumberText.h"
#include "engine/math3d/Forward.h"

#include <span>
#include <string>
#include <string_view>

// Converts math types to the text that documents and scripts use, and back: numbers separated by ','. White space
// before a number is skipped, text after it is ignored, and a field without a number is 0. If there are too few fields,
// or one is too long, the functions return false and do not change `out`. In the result, `isWhole` is set if each field
// is a number or blank, and there are no additional fields.

namespace kivo::math3d {

common::ValueRead Vector3FromString(Vector3 &out, std::string_view text);
common::ValueRead Vector2FromString(Vector2 &out, std::string_view text);
common::ValueRead QuaternionFromString(Quaternion &out, std::string_view text);
// "a,r,g,b" as integers. Only their low 8 bits are used.
common::ValueRead Color32FromString(Color32 &out, std::string_view text);

// Up to 16 numbers. All except the last one are limited to `maxField` characters.
common::ValueRead FloatsFromString(std::span<float> out, std::string_view text, size_t maxField);

// Up to nine numbers, row by row, with a ',' after each except the ninth. Stops at the first field that is missing or
// too long, and does not change the remaining elements.
common::ValueRead Matrix3FromString(Matrix3 &out, std::string_view text);

// Uses six decimals. Values between -1e-4 and 1e-4 are written as zero.
std::string FloatsToString(std::span<const float> values);
std::string Vector3ToString(const Vector3 &v);
std::string Vector2ToString(const Vector2 &v);
std::string QuaternionToString(const Quaternion &q);

} // namespace kivo::math3d
