#pragma once

#include "engine/kvimage/BitmapPtr.h"
#include "engine/kvimage/SurfaceData.h"

namespace kivo::image {

// Pixels in a FreeImage bitmap, as loaded from the common file types, with the bottom row first. Converts images with a
// palette, gray images with transparency, and 4-bit images to 32 bits.
class SurfaceDataFI : public SurfaceData {
public:
    explicit SurfaceDataFI(BitmapPtr bitmap);

    uint8_t *GetData() override;
    const uint8_t *GetData() const override;
    uint32_t GetSize() const override { return GetPitch() * GetHeight(); }
    PixelFormat GetPixelFormat() const override { return format_; }
    uint32_t GetPitch() const override;
    uint32_t GetWidth() const override;
    uint32_t GetHeight() const override;
    bool SetPixelFormat(PixelFormat format) override;
    std::shared_ptr<SurfaceData> Resize(uint32_t width, uint32_t height) const override;
    // Also supports single bits.
    bool FlipVertical() override;
    bool FlipHorizontal() override;
    SharedBytes Save(ImageFileType type, uint32_t &size) const override;

private:
    BitmapPtr bitmap_;
    PixelFormat format_;
};

} // namespace kivo::image
