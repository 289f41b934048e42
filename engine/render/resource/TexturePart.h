#pragma once

#include "engine/math3d/Matrix.h"
#include "engine/render/resource/ITexture.h"

namespace kivo::render {

// Puts the rectangle behind a transform of (u, v, 1).
inline void ApplyRect(const math3d::Rect &rect, math3d::Matrix &transform) {
    math3d::Matrix part;
    part.SetIdentity();
    part.m[0][0] = rect.right - rect.left;
    part.m[1][1] = rect.bottom - rect.top;
    part.m[2][0] = rect.left;
    part.m[2][1] = rect.top;
    transform.PostMultiply(part);
}

// False for what is no number, too.
inline bool IsOnTexture(float u, float v) { return u >= 0 && u <= 1 && v >= 0 && v <= 1; }

// Cut, not rounded, and within what pixels are counted in: files may say anything.
inline int32_t ToPixels(float value) {
    constexpr float most = 1 << 24;
    return value >= most ? int32_t(most) : value <= -most ? -int32_t(most) : value == value ? int32_t(value) : 0;
}

// Of a part of a texture.
inline TextureSize GetPartSize(const math3d::Rect &rect, TextureSize whole) {
    return {ToPixels((rect.right - rect.left) * float(whole.width) + 0.5f),
            ToPixels((rect.bottom - rect.top) * float(whole.height) + 0.5f)};
}

} // namespace kivo::render
