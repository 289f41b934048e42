#pragma once

#include "engine/kvimage/Image.h"
#include "engine/kvimage/SurfaceData.h"

#include <span>

namespace kivo::common {
class ByteWriter;
}

namespace kivo::image {

// The sizes of the image in a CompBlks file, in pixels. The content is surrounded by a border.
struct CompBlksRegion {
    uint16_t width = 0, height = 0;
    uint16_t contentWidth = 0, contentHeight = 0;
    uint16_t borderX = 0, borderY = 0;

    bool operator==(const CompBlksRegion &) const = default;
    bool IsConsistent() const;
    bool IsBlockAligned(uint32_t blockWidth, uint32_t blockHeight) const;
};

// The engine's own file format for compressed blocks. It can contain a separate alpha image, for compressions without
// alpha. Blocks are stored row by row. PVRTC needs squares whose sides are powers of two, so GetPyramid extends such
// images with plain blocks.
class ImageCompBlks : public Image {
public:
    static std::shared_ptr<ImageCompBlks> Load(SharedBytes data, uint32_t size);
    // Creates an image, and the file that GetFile returns, from the top left part of a compressed surface. `alpha` may
    // be null. Otherwise it has the same format as `color`, or PF_A8.
    static std::shared_ptr<ImageCompBlks> Create(const std::shared_ptr<Surface> &color,
                                                 const std::shared_ptr<Surface> &alpha, const CompBlksRegion &region);

    // Returns a new pyramid at each call.
    std::shared_ptr<Pyramid> GetPyramid(bool alpha) const override;
    ImageShape GetTextureType() const override { return ImageShape::Surface; }
    bool IsArray() const override { return false; }
    bool HasAlphaPyramid() const override { return bool(alphaFormat_); }
    ImageFileType GetFileType() const override { return ImageFileType::CompBlks; }
    uint32_t GetWidth() const override { return region_.width; }
    uint32_t GetHeight() const override { return region_.height; }

    const CompBlksRegion &GetRegion() const { return region_; }
    PixelFormat GetColorFormat() const { return colorFormat_; }
    PixelFormat GetAlphaFormat() const { return alphaFormat_; } // empty if there is no alpha image
    // The data as stored in the file: rows of blocks, or one byte per pixel for PF_A8. Valid as long as the image
    // exists.
    std::span<const uint8_t> GetColorData() const { return {data_.get() + colorOffset_, data_.get() + alphaOffset_}; }
    std::span<const uint8_t> GetAlphaData() const { return {data_.get() + alphaOffset_, data_.get() + totalSize_}; }
    SharedBytes GetFile(uint32_t &size) const;

private:
    ImageCompBlks(const CompBlksRegion &region, PixelFormat colorFormat, PixelFormat alphaFormat, uint32_t headerSize);

    void WriteBlocks(common::ByteWriter &file, const SurfaceData &source) const;
    // The side of the square to which a PVRTC image is extended, and the blocks and alpha at that size.
    uint32_t GetSquareSide() const;
    std::shared_ptr<SurfaceData> ExpandBlocks(uint32_t offset, uint32_t side) const;
    std::shared_ptr<SurfaceData> ExpandAlpha(uint32_t side) const;

    CompBlksRegion region_;
    PixelFormat colorFormat_, alphaFormat_;
    uint32_t blocksX_, blocksY_;
    uint32_t colorOffset_, alphaOffset_;
    uint64_t totalSize_;
    SharedBytes data_;
};

} // namespace kivo::image
