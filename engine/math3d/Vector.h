#pragma once

#include "engine/math3d/Forward.h"

namespace kivo::math3d {

// Components or lengths are treated as equal if they differ by at most this.
inline constexpr float kTolerance = 1e-4f;

namespace detail {

// Avoids <cmath>, which takes long to compile, because this header is included everywhere.
inline float SquareRoot(float value) { return __builtin_sqrtf(value); }

constexpr bool Near(auto a, auto b, auto tolerance) { return a - b <= tolerance && b - a <= tolerance; }

} // namespace detail

// A point or direction. The space is left-handed: X right, Y up, Z forward.
template <class T>
struct _Vector3 {
    T x{}, y{}, z{};

    constexpr bool operator==(const _Vector3 &) const = default;
    constexpr bool IsEqual(const _Vector3 &v, const T &tolerance) const {
        return detail::Near(x, v.x, tolerance) && detail::Near(y, v.y, tolerance) && detail::Near(z, v.z, tolerance);
    }
    constexpr bool IsZero() const { return IsEqual({}, T(kTolerance)); }

    constexpr _Vector3 operator-() const { return {-x, -y, -z}; }
    constexpr _Vector3 operator+(const _Vector3 &v) const { return {x + v.x, y + v.y, z + v.z}; }
    constexpr _Vector3 operator-(const _Vector3 &v) const { return {x - v.x, y - v.y, z - v.z}; }
    constexpr _Vector3 operator*(T factor) const { return {x * factor, y * factor, z * factor}; }
    // Multiplies by the reciprocal. The last bit can differ from a division.
    constexpr _Vector3 operator/(const float &divisor) const { return *this * (1 / divisor); }
    constexpr _Vector3 &operator+=(const _Vector3 &v) { return *this = *this + v; }
    constexpr _Vector3 &operator-=(const _Vector3 &v) { return *this = *this - v; }
    constexpr _Vector3 &operator*=(T factor) { return *this = *this * factor; }

    constexpr T Dot(const _Vector3 &v) const { return x * v.x + y * v.y + z * v.z; }
    constexpr _Vector3 Cross(const _Vector3 &v) const {
        return {y * v.z - z * v.y, z * v.x - x * v.z, x * v.y - y * v.x};
    }

    T Length() const { return detail::SquareRoot(Dot(*this)); }
    // A zero vector does not change.
    _Vector3 Normalized() const {
        T length = Length();
        return length > 0 ? _Vector3{x / length, y / length, z / length} : *this;
    }
    void ClampLength(T max) {
        T length = Length();
        if (max < length) *this *= max / length;
    }
};

// Returns the point at t (0 to 1) on the cubic Bezier curve from p0 to p3, with the control points p1 and p2.
constexpr Vector3 BezierPoint(const Vector3 &p0, const Vector3 &p1, const Vector3 &p2, const Vector3 &p3, float t) {
    const float u = 1 - t;
    return p0 * (u * u * u) + p1 * (3 * t * u * u) + p2 * (3 * t * t * u) + p3 * (t * t * t);
}

// A 2D point or direction.
template <class T>
struct _Point2 {
    T x{}, y{};

    constexpr bool operator==(const _Point2 &) const = default;
    constexpr _Point2 operator-() const { return {-x, -y}; }
    constexpr _Point2 operator+(const _Point2 &v) const { return {x + v.x, y + v.y}; }
    constexpr _Point2 operator-(const _Point2 &v) const { return {x - v.x, y - v.y}; }
    constexpr _Point2 operator*(T factor) const { return {x * factor, y * factor}; }
    constexpr T Dot(const _Point2 &v) const { return x * v.x + y * v.y; }
    // The sign tells on which side of this vector v is.
    constexpr T Cross(const _Point2 &v) const { return x * v.y - y * v.x; }
    T Length() const { return detail::SquareRoot(Dot(*this)); }
};

} // namespace kivo::math3d
