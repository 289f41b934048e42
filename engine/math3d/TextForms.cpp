#include "engine/math3d/TextForms.h"

#include "engine/math3d/Color.h"
#include "engine/math3d/Quaternion.h"

#include <array>
#include <cmath>

namespace kivo::math3d {

using common::ValueRead;

namespace {

// Limits for all fields except the last one, which is the rest of the text.
constexpr size_t kMaxVector3Field = 63, kMaxField = 19;

// Reads the number in a field. If it is not a number, clears text.isWhole.
template <class Number>
void ReadField(std::string_view field, Number &out, ValueRead &text) {
    out = 0;
    text.isWhole &= common::ReadNumber(field, out).isWhole || field.find_first_not_of(" \t\n\v\f\r") == field.npos;
}

// Splits a text into as many fields as `out` has, and reads a number from each.
template <class Numbers>
ValueRead ReadFields(std::string_view text, size_t maxField, Numbers &&out) {
    const size_t count = std::size(out);
    ValueRead read = {true, true};
    for (size_t i = 0; i < count; ++i) {
        const size_t end = i + 1 < count ? text.find(',') : text.size();
        if (end == text.npos || (i + 1 < count && end > maxField)) return {};
        ReadField(text.substr(0, end), out[i], read);
        if (i + 1 < count) text.remove_prefix(end + 1);
    }
    return read;
}

} // namespace

ValueRead FloatsFromString(std::span<float> out, std::string_view text, size_t maxField) {
    double v[16];
    const ValueRead read =
        out.size() > std::size(v) ? ValueRead() : ReadFields(text, maxField, std::span(v, out.size()));
    for (size_t i = 0; read && i < out.size(); ++i) out[i] = float(v[i]);
    return read;
}

ValueRead Vector3FromString(Vector3 &out, std::string_view text) {
    double v[3];
    const ValueRead read = ReadFields(text, kMaxVector3Field, v);
    if (read) out = {float(v[0]), float(v[1]), float(v[2])};
    return read;
}

ValueRead Vector2FromString(Vector2 &out, std::string_view text) {
    double v[2];
    const ValueRead read = ReadFields(text, kMaxField, v);
    if (read) out = {float(v[0]), float(v[1])};
    return read;
}

ValueRead QuaternionFromString(Quaternion &out, std::string_view text) {
    double v[4];
    const ValueRead read = ReadFields(text, kMaxField, v);
    if (read) out = {float(v[0]), float(v[1]), float(v[2]), float(v[3])};
    return read;
}

ValueRead Color32FromString(Color32 &out, std::string_view text) {
    uint32_t v[4];
    const ValueRead read = ReadFields(text, kMaxField, v);
    if (read) out = {uint8_t(v[0]), uint8_t(v[1]), uint8_t(v[2]), uint8_t(v[3])};
    return read;
}

ValueRead Matrix3FromString(Matrix3 &out, std::string_view text) {
    ValueRead read = {true, true};
    for (int i = 0; i < 9; ++i) {
        const size_t end = i < 8 ? text.find(',') : text.size();
        if (end == text.npos || (i < 8 && end > kMaxField)) return {true, read.isWhole && text.empty()};
        double number;
        ReadField(text.substr(0, end), number, read);
        out.m[i / 3][i % 3] = float(number);
        if (i < 8) text.remove_prefix(end + 1);
    }
    return read;
}

std::string FloatsToString(std::span<const float> values) {
    std::string text;
    for (float value : values) {
        if (!text.empty()) text += ',';
        text += common::NumberText(std::abs(value) < kTolerance ? 0.f : value).View();
    }
    return text;
}

std::string Vector3ToString(const Vector3 &v) { return FloatsToString(std::array{v.x, v.y, v.z}); }
std::string Vector2ToString(const Vector2 &v) { return FloatsToString(std::array{v.x, v.y}); }
std::string QuaternionToString(const Quaternion &q) { return FloatsToString(std::array{q.x, q.y, q.z, q.w}); }

} // namespace kivo::math3d
