#pragma once

#include "uikit/base/Color.h"
#include "uikit/base/Geometry.h"

// The vertices as the device reads them: see hal::VertexLayout.

namespace cocos2d {

// From 0, 0 at the first pixel of a picture's first row.
struct Tex2F {
    float u = 0;
    float v = 0;
};

struct V2F_C4B_T2F {
    Vec2 vertices;
    Color4B colors;
    Tex2F texCoords;
};
static_assert(sizeof(V2F_C4B_T2F) == 20);

struct V3F_C4B_T2F {
    Vec3 vertices;
    Color4B colors;
    Tex2F texCoords;
};
static_assert(sizeof(V3F_C4B_T2F) == 24);

// In the order of a triangle strip.
struct V3F_C4B_T2F_Quad {
    V3F_C4B_T2F tl, bl, tr, br;

    // In the plane z = 0.
    void setCorners(const Rect &rect) {
        tl.vertices = {rect.getMinX(), rect.getMaxY(), 0};
        bl.vertices = {rect.getMinX(), rect.getMinY(), 0};
        tr.vertices = {rect.getMaxX(), rect.getMaxY(), 0};
        br.vertices = {rect.getMaxX(), rect.getMinY(), 0};
    }
    void setTexCoords(float left, float top, float right, float bottom) {
        tl.texCoords = {left, top};
        bl.texCoords = {left, bottom};
        tr.texCoords = {right, top};
        br.texCoords = {right, bottom};
    }
    // A rectangle of a texture of that size, from its top left.
    void setTexCoords(const Rect &part, const Size &whole) {
        setTexCoords(part.getMinX() / whole.width, part.getMinY() / whole.height, part.getMaxX() / whole.width,
                     part.getMaxY() / whole.height);
    }
    void setColor(const Color4B &color) { tl.colors = bl.colors = tr.colors = br.colors = color; }
};
static_assert(sizeof(V3F_C4B_T2F_Quad) == 96);

// As many as 16-bit indices reach.
inline constexpr int kMaxQuadsPerDraw = 16384;

} // namespace cocos2d
