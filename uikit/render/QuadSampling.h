#pragma once

#include "uikit/render/Vertices.h"

namespace cocos2d {

// The vertex at a fractional position in a sprite's quad, counted from its bottom left, even if the picture is rotated
// or flipped.
inline V2F_C4B_T2F sampleQuad(const V3F_C4B_T2F_Quad &quad, const Vec2 &at) {
    auto mix = [&at](float corner, float right, float top) {
        return corner + (right - corner) * at.x + (top - corner) * at.y;
    };
    const V3F_C4B_T2F &bl = quad.bl, &br = quad.br, &tl = quad.tl;
    return {{mix(bl.vertices.x, br.vertices.x, tl.vertices.x), mix(bl.vertices.y, br.vertices.y, tl.vertices.y)},
            bl.colors,
            {mix(bl.texCoords.u, br.texCoords.u, tl.texCoords.u), mix(bl.texCoords.v, br.texCoords.v, tl.texCoords.v)}};
}

} // namespace cocos2d
