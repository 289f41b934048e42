#pragma once

#include "engine/math3d/Vector.h"

#include <algorithm>
#include <type_traits>

namespace kivo::math3d {

// An axis-aligned box between two corners. Its size is their difference, and can be negative: only the constructor with
// two corners sorts them.
template <class T>
class _Box {
public:
    using Vector = _Vector3<T>;

    _Box() = default;
    constexpr _Box(T x, T y, T z, T width, T height, T depth) { Set(x, y, z, width, height, depth); }
    constexpr _Box(const Vector &a, const Vector &b)
        : min_{std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)}, max_{std::max(a.x, b.x), std::max(a.y, b.y),
                                                                                 std::max(a.z, b.z)} {}

    constexpr void Set(T x, T y, T z, T width, T height, T depth) {
        min_ = {x, y, z};
        max_ = {x + width, y + height, z + depth};
    }

    // Floats are equal if they differ by at most kTolerance.
    constexpr bool operator==(const _Box &other) const {
        return !Differ(min_, other.min_) && !Differ(max_, other.max_);
    }

    constexpr Vector &GetMin() { return min_; }
    constexpr Vector &GetMax() { return max_; }
    constexpr const Vector &GetMin() const { return min_; }
    constexpr const Vector &GetMax() const { return max_; }
    constexpr void SetMin(const Vector &corner) { min_ = corner; }
    constexpr void SetMax(const Vector &corner) { max_ = corner; }

    constexpr T GetMinX() const { return min_.x; }
    constexpr T GetMinY() const { return min_.y; }
    constexpr T GetMinZ() const { return min_.z; }
    constexpr T GetMaxX() const { return max_.x; }
    constexpr T GetMaxY() const { return max_.y; }
    constexpr T GetMaxZ() const { return max_.z; }
    constexpr void SetMinX(T x) { min_.x = x; }
    constexpr void SetMinY(T y) { min_.y = y; }
    constexpr void SetMinZ(T z) { min_.z = z; }
    constexpr void SetMaxX(T x) { max_.x = x; }
    constexpr void SetMaxY(T y) { max_.y = y; }
    constexpr void SetMaxZ(T z) { max_.z = z; }

    // The setters change the maximum.
    constexpr T GetWidth() const { return max_.x - min_.x; }
    constexpr T GetHeight() const { return max_.y - min_.y; }
    constexpr T GetDepth() const { return max_.z - min_.z; }
    constexpr void SetWidth(T width) { max_.x = min_.x + width; }
    constexpr void SetHeight(T height) { max_.y = min_.y + height; }
    constexpr void SetDepth(T depth) { max_.z = min_.z + depth; }

    constexpr Vector GetCenter() const requires std::is_floating_point_v<T> { return (min_ + max_) * T(0.5); }

private:
    static constexpr bool Differ(const Vector &a, const Vector &b) {
        if constexpr (std::is_integral_v<T>) return a != b;
        // Written so that NaN never differs from anything.
        const auto differ = [](T x, T y) { return x - y > kTolerance || y - x > kTolerance; };
        return differ(a.x, b.x) || differ(a.y, b.y) || differ(a.z, b.z);
    }

    Vector min_, max_;
};

} // namespace kivo::math3d
