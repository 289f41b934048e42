#pragma once

#include <algorithm>
#include <cstdint>

namespace kivo::media {

inline constexpr int kLargestPictureSide = 16384;

struct PictureSize {
    int width = 0, height = 0;
    bool operator==(const PictureSize &) const = default;
};

// What a picture of television or of a camcorder measures in square pixels, of whose own `across` are as wide as `down`
// are high. One side grows, so that nothing is lost. A shape that is unknown or out of all reason does not count.
inline PictureSize ToSquarePixels(PictureSize size, int across, int down) {
    if (across < 1 || down < 1) return size;
    const auto grow = [](int side, int64_t more, int64_t less) { return (side * more + less / 2) / less; };
    const int64_t width = grow(size.width, std::max(across, down), down);
    const int64_t height = grow(size.height, std::max(across, down), across);
    if (std::max(width, height) > kLargestPictureSide) return size;
    return {int(width), int(height)};
}

} // namespace kivo::media
