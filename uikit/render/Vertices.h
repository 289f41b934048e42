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
};
static_assert(sizeof(V3F_C4B_T2F_Quad) == 96);

} // namespace cocos2d
