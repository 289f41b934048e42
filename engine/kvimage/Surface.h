#pragma once

#include "engine/kvimage/AlphaUse.h"
#include "engine/kvimage/Mipmap.h"
#include "engine/kvimage/SurfaceData.h"

#include <optional>

namespace kivo::image {

// One 2D image: a whole level, or a face, slice, or layer of one. Always owned by a std::shared_ptr. Several surfaces
// can share the same data. Without data, a surface has no size, and all operations fail.
class Surface : public Mipmap, public std::enable_shared_from_this<Surface> {
public:
    // Creates pixels without clearing them. If the format has no rows, the surface has no data.
    Surface(uint32_t width, uint32_t height, PixelFormat format, uint32_t alignShift);
    explicit Surface(std::shared_ptr<SurfaceData> data) : data_(std::move(data)) {}

    const std::shared_ptr<SurfaceData> &GetData() const { return data_; }
    // Converts the pixels to another format, in place.
    bool Convert(PixelFormat format);

    ImageShape GetType() const override { return ImageShape::Surface; }
    PixelFormat GetPixelFormat() const override { return data_ ? data_->GetPixelFormat() : PixelFormat(); }
    uint32_t GetWidth() const override { return data_ ? data_->GetWidth() : 0; }
    uint32_t GetHeight() const override { return data_ ? data_->GetHeight() : 0; }
    uint32_t GetSurfaceCount() const override { return 1; }
    std::shared_ptr<Surface> GetSurface(uint32_t index) override;
    bool Downsample() override;
    std::shared_ptr<Mipmap> CreateNextMip() const override;
    bool ResizeToPowerOfTwo() override;
    bool FlipVertical() override { return data_ && data_->FlipVertical(); }
    bool FlipHorizontal() override { return data_ && data_->FlipHorizontal(); }
    bool SetPixelFormat(PixelFormat format) override { return data_ && data_->SetPixelFormat(format); }
    std::shared_ptr<Mipmap> CreateConverted(PixelFormat format) const override;

private:
    bool Take(std::shared_ptr<SurfaceData> data);
    std::shared_ptr<Surface> MakeNextMip() const;

    std::shared_ptr<SurfaceData> data_;
    std::optional<AlphaUse> alphaUse_; // for generated levels: that of the full-size image
};

// Scales an image to its next smaller level. Returns null if it is a single pixel or cannot be scaled.
std::shared_ptr<SurfaceData> ResizeToNextMip(const SurfaceData &data);
std::shared_ptr<SurfaceData> ResizeToNextMip(const SurfaceData &data, const AlphaUse &use);
// Paint programs leave transparent pixels black or white. When an image is scaled or rotated, the GPU would mix this
// color into the edges. Gives transparent pixels at an edge the color of their neighbors, as in the smaller levels.
void FixAlphaEdges(SurfaceData &picture, bool mayBePremultiplied);
// Scales the sides up to powers of two. Returns null if they already are, or if the image cannot be scaled.
std::shared_ptr<SurfaceData> ResizeToPowerOfTwo(const SurfaceData &data);

} // namespace kivo::image
