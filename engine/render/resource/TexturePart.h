#pragma once

#include "engine/common/Truncate.h"
#include "engine/math3d/Matrix.h"
#include "engine/render/resource/ITexture.h"

namespace kivo::render {

// Transforms coordinates (u, v, 1) of the whole texture to the rectangle.
inline math3d::Matrix GetPartMatrix(const math3d::Rect &rect) {
    return {{{rect.right - rect.left, 0, 0, 0},
             {0, rect.bottom - rect.top, 0, 0},
             {rect.left, rect.top, 1, 0},
             {0, 0, 0, 1}}};
}

// Appends that transform to another one.
inline void ApplyRect(const math3d::Rect &rect, math3d::Matrix &transform) {
    transform.PostMultiply(GetPartMatrix(rect));
}

// Also false for NaN.
inline bool IsOnTexture(float u, float v) { return u >= 0 && u <= 1 && v >= 0 && v <= 1; }

// Limits the value, because files may contain any number.
inline int32_t ToPixels(float value) {
    constexpr int32_t most = 1 << 24;
    return common::TruncateWithin(value, -most, most);
}

// The size of a part of a texture, in pixels.
inline TextureSize GetPartSize(const math3d::Rect &rect, TextureSize whole) {
    return {ToPixels((rect.right - rect.left) * float(whole.width) + 0.5f),
            ToPixels((rect.bottom - rect.top) * float(whole.height) + 0.5f)};
}

} // namespace kivo::render
