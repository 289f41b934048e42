#pragma once

#include "engine/kvimage/SurfaceData.h"

namespace kivo::image {

// Pixels in a buffer of their own.
class SurfaceDataBitmap : public MemorySurfaceData {
public:
    // Does not clear the pixels. Returns null if the format has no rows, because it is compressed or invalid.
    static std::shared_ptr<SurfaceDataBitmap> Create(uint32_t width, uint32_t height, PixelFormat format,
                                                     uint32_t alignShift);

private:
    SurfaceDataBitmap(std::unique_ptr<uint8_t[]> pixels, uint32_t size, PixelFormat format, uint32_t width,
                      uint32_t height, uint32_t pitch)
        : MemorySurfaceData(pixels.get(), size, format, width, height, pitch), pixels_(std::move(pixels)) {}

    std::unique_ptr<uint8_t[]> pixels_;
};

} // namespace kivo::image
