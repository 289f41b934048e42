#pragma once

#include "engine/kvimage/BitmapPtr.h"
#include "engine/kvimage/SurfaceData.h"

namespace kivo::image {

// Pixels in a FreeImage bitmap, as they come out of the common image files: bottom row first. Pictures with a
// palette, greys with transparent ones among them and those of 4 bits become 32-bit ones.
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
    // Single bits, too.
    bool FlipVertical() override;
    bool FlipHorizontal() override;
    SharedBytes Save(ImageFileType type, uint32_t &size) const override;

private:
    BitmapPtr bitmap_;
    PixelFormat format_;
};

} // namespace kivo::image
