#pragma once

#include "uikit/render/Vertices.h"

#include <optional>

namespace cocos2d {

// The texture coordinates that the device gives a point of the triangle of three vertices; none for a point outside.
inline std::optional<Vec2> sampleTriangle(const V2F_C4B_T2F *corners, const Vec2 &point) {
    auto edge = [&](int i) { return corners[i].vertices - corners[0].vertices; };
    auto place = [&](int i) { return Vec2{corners[i].texCoords.u, corners[i].texCoords.v}; };
    const float area = edge(1).cross(edge(2));
    if (area == 0) return {};
    const Vec2 offset = point - corners[0].vertices;
    const float second = offset.cross(edge(2)) / area, third = edge(1).cross(offset) / area;
    // With a little slack, or rounding could let a point on a shared edge fall between two triangles.
    constexpr float kSlack = 1e-5f;
    if (!(second >= -kSlack && third >= -kSlack && second + third <= 1 + kSlack)) return {};
    return place(0) + (place(1) - place(0)) * second + (place(2) - place(0)) * third;
}

} // namespace cocos2d
