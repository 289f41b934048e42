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

// How the blocks of a picture are stored. For uncompressed formats, a block is one pixel.
struct BlockGrid {
    int blockWidth = 1, blockHeight = 1, blockBytes = 0;
    int columns = 0, rows = 0;
    size_t pitch = 0;      // bytes from row to row
    bool twiddled = false; // blocks are in PVRTC order, not in rows

    // The layout that the device expects for a picture of this size. Empty if the format's blocks cannot be moved one
    // by one, and for a twiddled picture whose sides are not powers of two.
    static std::optional<BlockGrid> of(kivo::image::PixelFormat format, int width, int height);
    // The same for blocks that are stored row by row, whatever their format.
    static std::optional<BlockGrid> inRows(kivo::image::PixelFormat format, int width, int height);

    size_t getSize() const { return pitch * size_t(rows); }
    size_t getOffset(int column, int row) const;
};

// The format of the textures in a packing group.
struct PackingFormat {
    kivo::image::PixelFormat color;
    kivo::image::PixelFormat alpha; // none, A8, or the same compressed format as `color`
};

// An image that has been prepared for a shared texture. The image must outlive it, because it owns the bytes.
// Uncompressed images are converted to 32 bits with alpha.
struct PackedPicture {
    static constexpr int kPixelBorder = 2;

    // Empty if the image cannot be converted, or has too few bytes for its size.
    static std::optional<PackedPicture> prepare(const Image &image);
    // True if the picture looks the same in textures of this format.
    bool suits(const PackingFormat &textures) const;

    PackingFormat format;
    bool premultiplied = false;
    int binWidth = 0, binHeight = 0; // size that it needs, with its border, in pixels
    BinRect content;                 // area of the picture itself inside that size
    int borderBlocks = 0;            // on each side of `grid`; 0 for a block file, which contains its border
    BlockGrid grid;
    std::span<const uint8_t> colors, alpha;
    std::shared_ptr<kivo::image::SurfaceData> converted;
};

} // namespace cocos2d
