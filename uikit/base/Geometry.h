#pragma once

#include <algorithm>
#include <cmath>

// Basic types for positions and sizes. In the UI, y points up.

namespace cocos2d {

struct Vec2 {
    float x = 0;
    float y = 0;

    static const Vec2 ZERO;
    static const Vec2 ANCHOR_MIDDLE;

    constexpr bool operator==(const Vec2 &) const = default;
    constexpr Vec2 operator+(const Vec2 &other) const { return {x + other.x, y + other.y}; }
    constexpr Vec2 operator-(const Vec2 &other) const { return {x - other.x, y - other.y}; }
    constexpr Vec2 operator-() const { return {-x, -y}; }
    constexpr Vec2 operator*(float factor) const { return {x * factor, y * factor}; }
    constexpr Vec2 operator/(float divisor) const { return {x / divisor, y / divisor}; }
    constexpr Vec2 &operator+=(const Vec2 &other) { return *this = *this + other; }
    constexpr Vec2 &operator-=(const Vec2 &other) { return *this = *this - other; }

    constexpr float dot(const Vec2 &other) const { return x * other.x + y * other.y; }
    constexpr float cross(const Vec2 &other) const { return x * other.y - y * other.x; }
    float length() const { return std::sqrt(dot(*this)); }
    float distance(const Vec2 &other) const { return (other - *this).length(); }
    // Returns a unit vector. A zero vector stays zero.
    Vec2 getNormalized() const {
        const float size = length();
        return size > 0 ? *this / size : *this;
    }
    // Rotated by 90 degrees counterclockwise.
    constexpr Vec2 getPerp() const { return {-y, x}; }
};
inline constexpr Vec2 Vec2::ZERO{0, 0};
inline constexpr Vec2 Vec2::ANCHOR_MIDDLE{0.5f, 0.5f};

struct Vec3 {
    float x = 0;
    float y = 0;
    float z = 0;

    constexpr bool operator==(const Vec3 &) const = default;
    constexpr Vec3 operator+(const Vec3 &other) const { return {x + other.x, y + other.y, z + other.z}; }
};

struct Vec4 {
    float x = 0;
    float y = 0;
    float z = 0;
    float w = 0;

    constexpr bool operator==(const Vec4 &) const = default;
};

struct Size {
    float width = 0;
    float height = 0;

    static const Size ZERO;

    constexpr bool operator==(const Size &) const = default;
    constexpr Size operator*(float factor) const { return {width * factor, height * factor}; }
    constexpr Size operator/(float divisor) const { return {width / divisor, height / divisor}; }
    // Also true if a side is negative or NaN.
    constexpr bool isEmpty() const { return !(width > 0 && height > 0); }
};
inline constexpr Size Size::ZERO{0, 0};

// The origin is the corner with the smallest coordinates. Points on the edges are inside.
struct Rect {
    Vec2 origin;
    Size size;

    static const Rect ZERO;

    constexpr Rect() = default;
    constexpr Rect(const Vec2 &corner, const Size &extent) : origin(corner), size(extent) {}
    constexpr Rect(float x, float y, float width, float height) : origin{x, y}, size{width, height} {}
    static constexpr Rect fromEdges(float minX, float minY, float maxX, float maxY) {
        return {minX, minY, maxX - minX, maxY - minY};
    }

    constexpr bool operator==(const Rect &) const = default;
    constexpr float getMinX() const { return origin.x; }
    constexpr float getMidX() const { return origin.x + size.width / 2; }
    constexpr float getMaxX() const { return origin.x + size.width; }
    constexpr float getMinY() const { return origin.y; }
    constexpr float getMidY() const { return origin.y + size.height / 2; }
    constexpr float getMaxY() const { return origin.y + size.height; }

    constexpr bool containsPoint(const Vec2 &point) const {
        return point.x >= getMinX() && point.x <= getMaxX() && point.y >= getMinY() && point.y <= getMaxY();
    }
    constexpr bool intersectsRect(const Rect &other) const {
        return getMinX() <= other.getMaxX() && other.getMinX() <= getMaxX() && getMinY() <= other.getMaxY() &&
               other.getMinY() <= getMaxY();
    }
    // Empty if the rectangles do not overlap.
    constexpr Rect intersectionWithRect(const Rect &other) const {
        const float minX = std::max(getMinX(), other.getMinX()), minY = std::max(getMinY(), other.getMinY());
        return fromEdges(minX, minY, std::max(minX, std::min(getMaxX(), other.getMaxX())),
                         std::max(minY, std::min(getMaxY(), other.getMaxY())));
    }
    constexpr Rect unionWithRect(const Rect &other) const {
        return fromEdges(std::min(getMinX(), other.getMinX()), std::min(getMinY(), other.getMinY()),
                         std::max(getMaxX(), other.getMaxX()), std::max(getMaxY(), other.getMaxY()));
    }
};
inline constexpr Rect Rect::ZERO{};

// Rounds to a whole pixel, with `pixels` per point. 0.49 instead of 0.5, so that positions at half a pixel are all
// rounded down, despite small rounding errors.
inline float findPixel(float place, float pixels = 1) { return std::floor(place * pixels + 0.49f) / pixels; }

} // namespace cocos2d
