#pragma once

#include <algorithm>
#include <cstdint>

namespace kivo::image {

// Returns the index at which PVRTC stores a block. The bits of row and column alternate, starting with the lowest bit
// of the row. Additional bits of the larger side follow above. Both sides must be powers of two.
constexpr uint32_t TwiddledIndex(uint32_t column, uint32_t row, uint32_t columns, uint32_t rows) {
    uint32_t index = 0, shift = 0;
    for (uint32_t bit = 1; bit < std::min(columns, rows); bit <<= 1, ++shift)
        index |= (row & bit) << shift | (column & bit) << (shift + 1);
    uint32_t rest = columns > rows ? column : row;
    return index | rest >> shift << 2 * shift;
}

} // namespace kivo::image
