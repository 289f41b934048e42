#include "engine/kvimage/Mipmap.h"

#include <algorithm>
#include <bit>

namespace kivo::image {

uint32_t GetMipLevelCount(uint32_t width, uint32_t height, uint32_t depth) {
    return uint32_t(std::bit_width(std::max({width, height, depth, 1u})));
}

bool Mipmap::IsPowerOfTwo() const {
    // The number of layers of an array does not matter.
    uint32_t depth = GetType() == ImageShape::Volume ? GetDepth() : 1;
    for (uint32_t side : {GetWidth(), GetHeight(), depth})
        if (side && !std::has_single_bit(side)) return false;
    return true;
}

} // namespace kivo::image
