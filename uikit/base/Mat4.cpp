#include "uikit/base/Mat4.h"

#include <array>
#include <numbers>

namespace cocos2d {

Mat4 Mat4::createTranslation(float x, float y, float z) {
    Mat4 matrix;
    matrix.setColumn(3, Column{x, y, z, 1});
    return matrix;
}

Mat4 Mat4::createOrthographicOffCenter(float left, float right, float bottom, float top, float nearPlane,
                                       float farPlane) {
    const float width = right - left, height = top - bottom, depth = farPlane - nearPlane;
    Mat4 matrix = createTranslation(-(left + right) / width, -(bottom + top) / height, -(nearPlane + farPlane) / depth);
    matrix.m[0] = 2 / width;
    matrix.m[5] = 2 / height;
    matrix.m[10] = -2 / depth;
    return matrix;
}

Mat4 Mat4::createPerspective(float verticalDegrees, float aspectRatio, float nearPlane, float farPlane) {
    const auto focal = float(1 / std::tan(verticalDegrees * std::numbers::pi / 360));
    const float depth = farPlane - nearPlane;
    Mat4 matrix;
    matrix.m[0] = focal / aspectRatio;
    matrix.m[5] = focal;
    matrix.setColumn(2, Column{0, 0, -(nearPlane + farPlane) / depth, -1});
    matrix.setColumn(3, Column{0, 0, -2 * nearPlane * farPlane / depth, 0});
    return matrix;
}

// Gauss-Jordan on the matrix with the identity beside it.
bool Mat4::inverse() {
    std::array<std::array<double, 8>, 4> rows{};
    for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 4; ++column) rows[row][column] = m[4 * column + row];
        rows[row][4 + row] = 1;
    }
    for (int column = 0; column < 4; ++column) {
        auto size = [&](const auto &row) { return std::abs(row[column]); };
        std::swap(rows[column], *std::ranges::max_element(rows.begin() + column, rows.end(), {}, size));
        const double pivot = rows[column][column];
        if (!std::isnormal(pivot)) return false;
        for (double &value : rows[column]) value /= pivot;
        for (int row = 0; row < 4; ++row) {
            const double factor = row == column ? 0 : rows[row][column];
            for (int i = 0; i < 8; ++i) rows[row][i] -= factor * rows[column][i];
        }
    }
    for (int i = 0; i < 16; ++i) m[i] = float(rows[i % 4][4 + i / 4]);
    return true;
}

Rect Mat4::transformRect(const Rect &rect) const {
    const Vec3 corner = transformPoint({rect.origin.x, rect.origin.y, 0});
    const Vec2 across = Vec2{m[0], m[1]} * rect.size.width, up = Vec2{m[4], m[5]} * rect.size.height;
    return {corner.x + std::min(across.x, 0.f) + std::min(up.x, 0.f),
            corner.y + std::min(across.y, 0.f) + std::min(up.y, 0.f), std::abs(across.x) + std::abs(up.x),
            std::abs(across.y) + std::abs(up.y)};
}

} // namespace cocos2d
