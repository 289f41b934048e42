#pragma once

#include "uikit/render/Vertices.h"

#include <optional>

namespace cocos2d {

// The texture coordinates that the device computes for a point in a triangle. Empty if the point is outside. `corners`
// are three vertices.
inline std::optional<Vec2> sampleTriangle(const V2F_C4B_T2F *corners, const Vec2 &point) {
    auto edge = [&](int i) { return corners[i].vertices - corners[0].vertices; };
    auto place = [&](int i) { return Vec2{corners[i].texCoords.u, corners[i].texCoords.v}; };
    const float area = edge(1).cross(edge(2));
    if (area == 0) return {};
    const Vec2 offset = point - corners[0].vertices;
    const float second = offset.cross(edge(2)) / area, third = edge(1).cross(offset) / area;
    // A small tolerance. Otherwise, rounding could put a point on a shared edge outside of both triangles.
    constexpr float kSlack = 1e-5f;
    if (!(second >= -kSlack && third >= -kSlack && second + third <= 1 + kSlack)) return {};
    return place(0) + (place(1) - place(0)) * second + (place(2) - place(0)) * third;
}

} // namespace cocos2d
