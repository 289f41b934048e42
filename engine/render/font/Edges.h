#pragma once

#include "engine/render/resource/ITexture.h"

namespace kivo::render {

// A rectangle as a SIMD vector: left, top, right, bottom.
using Edges [[gnu::vector_size(16)]] = float;

template <class T>
Edges ToEdges(const math3d::_Rect<T> &rect) {
    return Edges{float(rect.left), float(rect.top), float(rect.right), float(rect.bottom)};
}

inline Edges ToTextureCoordinates(const ITexture &texture, const math3d::IntRect &texels) {
    const auto [width, height] = texture.GetSize();
    return ToEdges(texels) / ToEdges(math3d::IntRect{width, height, width, height});
}

} // namespace kivo::render
