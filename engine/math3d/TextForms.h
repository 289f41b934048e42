#pragma once

#include "engine/common/NumberText.h"
#include "engine/math3d/Forward.h"

#include <span>
#include <string>
#include <string_view>

// Math values as documents and scripts write them: numbers joined by ','. A reader takes a number as far
// as it goes (blanks before it are skipped, what follows it is ignored, no number reads as 0). It answers
// false and leaves its target unchanged when there are too few fields or a field is too long. Its answer is whole
// when each field is a number or blank, and there are no further ones.

namespace kivo::math3d {

common::ValueRead Vector3FromString(Vector3 &out, std::string_view text);
common::ValueRead Vector2FromString(Vector2 &out, std::string_view text);
common::ValueRead QuaternionFromString(Quaternion &out, std::string_view text);
// "a,r,g,b", whole numbers of which the low 8 bits count.
common::ValueRead Color32FromString(Color32 &out, std::string_view text);

// Up to 16 numbers. Each but the last has at most `maxField` characters.
common::ValueRead FloatsFromString(std::span<float> out, std::string_view text, size_t maxField);

// Up to nine numbers, row by row, each but the ninth with a ',' behind it. Stops at the first field that is missing or
// too long; the elements from there on stay.
common::ValueRead Matrix3FromString(Matrix3 &out, std::string_view text);

// Six decimals; values within 1e-4 of zero are written as zero.
std::string FloatsToString(std::span<const float> values);
std::string Vector3ToString(const Vector3 &v);
std::string Vector2ToString(const Vector2 &v);
std::string QuaternionToString(const Quaternion &q);

} // namespace kivo::math3d
