#include "engine/math3d/TextForms.h"

#include "engine/common/NumberText.h"
#include "engine/math3d/Color.h"
#include "engine/math3d/Quaternion.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace kivo::math3d {

namespace {

// All but the last field have this limit; the last one is the rest of the text.
constexpr size_t kMaxVector3Field = 63, kMaxField = 19;

// Splits a text into as many fields as `out` has and reads a number from each.
template <class Numbers>
bool ReadFields(std::string_view text, size_t maxField, Numbers &&out) {
    const size_t count = std::size(out);
    for (size_t i = 0; i < count; ++i) {
        const size_t end = i + 1 < count ? text.find(',') : text.size();
        if (end == text.npos || (i + 1 < count && end > maxField)) return false;
        out[i] = 0;
        common::ReadNumber(text.substr(0, end), out[i]);
        if (i + 1 < count) text.remove_prefix(end + 1);
    }
    return true;
}

} // namespace

bool FloatsFromString(std::span<float> out, std::string_view text, size_t maxField) {
    double v[16];
    if (out.size() > std::size(v) || !ReadFields(text, maxField, std::span(v, out.size()))) return false;
    for (size_t i = 0; i < out.size(); ++i) out[i] = float(v[i]);
    return true;
}

bool Vector3FromString(Vector3 &out, std::string_view text) {
    double v[3];
    if (!ReadFields(text, kMaxVector3Field, v)) return false;
    out = {float(v[0]), float(v[1]), float(v[2])};
    return true;
}

bool Vector2FromString(Vector2 &out, std::string_view text) {
    double v[2];
    if (!ReadFields(text, kMaxField, v)) return false;
    out = {float(v[0]), float(v[1])};
    return true;
}

bool QuaternionFromString(Quaternion &out, std::string_view text) {
    double v[4];
    if (!ReadFields(text, kMaxField, v)) return false;
    out = {float(v[0]), float(v[1]), float(v[2]), float(v[3])};
    return true;
}

bool Color32FromString(Color32 &out, std::string_view text) {
    uint32_t v[4];
    if (!ReadFields(text, kMaxField, v)) return false;
    out = {uint8_t(v[0]), uint8_t(v[1]), uint8_t(v[2]), uint8_t(v[3])};
    return true;
}

void Matrix3FromString(Matrix3 &out, std::string_view text) {
    for (int i = 0; i < 9; ++i) {
        const size_t end = i < 8 ? text.find(',') : text.size();
        if (end == text.npos || (i < 8 && end > kMaxField)) return;
        double number = 0;
        common::ReadNumber(text.substr(0, end), number);
        out.m[i / 3][i % 3] = float(number);
        if (i < 8) text.remove_prefix(end + 1);
    }
}

bool HoldsNumbers(std::string_view text) {
    for (size_t start = 0, end; start < text.size(); start = end + 1) {
        end = std::min(text.find(',', start), text.size());
        const size_t first = text.find_first_not_of(" \t\n\v\f\r", start);
        if (first >= end || (text[first] >= '0' && text[first] <= '9')) continue;
        if (double number; !common::ReadNumber(text.substr(first, end - first), number)) return false;
    }
    return true;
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
