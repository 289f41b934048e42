#pragma once

#include "engine/kvimage/PixelFormat.h"
#include "uikit/pack/BinPackAlgorithm.h"

#include <memory>
#include <optional>
#include <span>

namespace kivo::image {
class SurfaceData;
}

namespace cocos2d {

class Image;

// How a picture lies in memory. A pixel counts as a block of 1 x 1.
struct BlockGrid {
    int blockWidth = 1, blockHeight = 1, blockBytes = 0;
    int columns = 0, rows = 0;
    size_t pitch = 0;      // bytes from row to row
    bool twiddled = false; // in PVRTC's order, in place of rows

    // As the device wants a picture of that size. None for blocks that cannot be moved one by one, and for a twiddled
    // picture whose sides are no powers of two.
    static std::optional<BlockGrid> of(kivo::image::PixelFormat format, int width, int height);
    // The same, for blocks that lie row by row whatever their format.
    static std::optional<BlockGrid> inRows(kivo::image::PixelFormat format, int width, int height);

    size_t getSize() const { return pitch * size_t(rows); }
    size_t getOffset(int column, int row) const;
};

// What the textures of a packing group are made of.
struct PackingFormat {
    kivo::image::PixelFormat color;
    kivo::image::PixelFormat alpha; // none, A8, or the blocks of the colours
};

// An image made ready for a shared texture, whose bytes it borrows. Whatever is not compressed has become 32 bits with
// alpha.
struct PackedPicture {
    static constexpr int kPixelBorder = 2;

    // None when the image cannot be converted, or has fewer bytes than its size says.
    static std::optional<PackedPicture> prepare(const Image &image);
    // Whether it looks the same out of textures of that format.
    bool suits(const PackingFormat &textures) const;

    PackingFormat format;
    bool premultiplied = false;
    int binWidth = 0, binHeight = 0; // pixels that it needs, with its border
    BinRect content;                 // within those
    int borderBlocks = 0;            // on each side of `grid`; a block file brings its border along
    BlockGrid grid;
    std::span<const uint8_t> colors, alpha;
    std::shared_ptr<kivo::image::SurfaceData> converted;
};

} // namespace cocos2d
