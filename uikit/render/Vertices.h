#pragma once

#include "uikit/base/Color.h"
#include "uikit/base/Geometry.h"

// The vertices in the layout that the device reads, see hal::VertexLayout.

namespace cocos2d {

// 0, 0 is at the first pixel in the first row of a picture.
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
    // `part` is a rectangle from the top left of a texture with the size `whole`.
    void setTexCoords(const Rect &part, const Size &whole) {
        setTexCoords(part.getMinX() / whole.width, part.getMinY() / whole.height, part.getMaxX() / whole.width,
                     part.getMaxY() / whole.height);
    }
    void setColor(const Color4B &color) { tl.colors = bl.colors = tr.colors = br.colors = color; }
};
static_assert(sizeof(V3F_C4B_T2F_Quad) == 96);

// The maximum for 16-bit indices.
inline constexpr int kMaxQuadsPerDraw = 16384;

} // namespace cocos2d
