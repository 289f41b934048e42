#pragma once

#include "uikit/base/Geometry.h"

#include <cstring>

namespace cocos2d {

// Column-major: m[12], m[13] and m[14] hold the translation, and `a * b` applies b first. The default is the identity.
struct Mat4 {
    float m[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

    static const Mat4 IDENTITY;

    static Mat4 createTranslation(float x, float y, float z);
    // Both look along the negative z axis, and map the visible range to -1 .. 1 on all three axes.
    static Mat4 createOrthographicOffCenter(float left, float right, float bottom, float top, float nearPlane,
                                            float farPlane);
    static Mat4 createPerspective(float verticalDegrees, float aspectRatio, float nearPlane, float farPlane);

    bool operator==(const Mat4 &) const = default;
    // Hot path.
    Mat4 operator*(const Mat4 &right) const {
        Mat4 product;
#pragma GCC unroll 4
        for (int i = 0; i < 4; ++i) {
            const float *r = right.m + 4 * i;
            product.setColumn(i, getColumn(0) * r[0] + getColumn(1) * r[1] + getColumn(2) * r[2] + getColumn(3) * r[3]);
        }
        return product;
    }
    // Returns false and changes nothing if there is no inverse.
    bool inverse();

    Vec4 transformVector(const Vec4 &v) const {
        const Column c = getColumn(0) * v.x + getColumn(1) * v.y + getColumn(2) * v.z + getColumn(3) * v.w;
        return {c[0], c[1], c[2], c[3]};
    }
    // Transforms with w = 1, and does not divide by the resulting w. Hot path.
    Vec3 transformPoint(const Vec3 &p) const {
        const Column c = getColumn(0) * p.x + getColumn(1) * p.y + getColumn(2) * p.z + getColumn(3);
        return {c[0], c[1], c[2]};
    }
    // Bounding box of a transformed rectangle in the plane z = 0.
    Rect transformRect(const Rect &rect) const;

    // Four floats in one register.
    using Column [[gnu::vector_size(16)]] = float;
    Column getColumn(int index) const {
        Column column;
        std::memcpy(&column, m + 4 * index, sizeof column);
        return column;
    }
    void setColumn(int index, Column column) { std::memcpy(m + 4 * index, &column, sizeof column); }
};
inline constexpr Mat4 Mat4::IDENTITY{};

} // namespace cocos2d
