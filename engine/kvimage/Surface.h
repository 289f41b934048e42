#pragma once

#include "engine/kvimage/AlphaUse.h"
#include "engine/kvimage/Mipmap.h"
#include "engine/kvimage/SurfaceData.h"

#include <optional>

namespace kivo::image {

// One 2D picture: a level of its own, or a face, slice or layer of one. Always held by std::shared_ptr.
// Several surfaces may show the same data. A surface without data has no size, and all else fails.
class Surface : public Mipmap, public std::enable_shared_from_this<Surface> {
public:
    // With new pixels that are not cleared; without data when the format has no rows.
    Surface(uint32_t width, uint32_t height, PixelFormat format, uint32_t alignShift);
    explicit Surface(std::shared_ptr<SurfaceData> data) : data_(std::move(data)) {}

    const std::shared_ptr<SurfaceData> &GetData() const { return data_; }
    // Changes the format of the pixels in place.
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
    std::optional<AlphaUse> alphaUse_; // of a made level: that of the full picture
};

// The picture at the size of its next smaller level; empty when it is a single pixel or can't be scaled.
std::shared_ptr<SurfaceData> ResizeToNextMip(const SurfaceData &data);
std::shared_ptr<SurfaceData> ResizeToNextMip(const SurfaceData &data, const AlphaUse &use);
// Paint programs leave black or white behind the transparent pixels, which the device mixes into the edge of a picture
// that is scaled or turned. Gives those at the edge the colour beside them, as the smaller levels have it.
void HideFilling(SurfaceData &picture, bool mayBePremultiplied);
// The picture with sides raised to powers of two; empty when they are that already, or it can't be scaled.
std::shared_ptr<SurfaceData> ResizeToPowerOfTwo(const SurfaceData &data);

} // namespace kivo::image
