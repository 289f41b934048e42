#pragma once

#include <algorithm>
#include <cstdint>

namespace kivo::media {

inline constexpr int kMaxPictureSide = 16384;

struct PictureSize {
    int width = 0, height = 0;
    bool operator==(const PictureSize &) const = default;
};

// Returns the size of an image in square pixels, for videos with other pixels, such as TV recordings. `across` : `down`
// is the aspect ratio of a pixel. One side is enlarged, so that no detail is lost. Invalid and extreme ratios are
// ignored.
inline PictureSize ToSquarePixels(PictureSize size, int across, int down) {
    if (across < 1 || down < 1) return size;
    const auto grow = [](int side, int64_t more, int64_t less) { return (side * more + less / 2) / less; };
    const int64_t width = grow(size.width, std::max(across, down), down);
    const int64_t height = grow(size.height, std::max(across, down), across);
    if (std::max(width, height) > kMaxPictureSide) return size;
    return {int(width), int(height)};
}

} // namespace kivo::media
