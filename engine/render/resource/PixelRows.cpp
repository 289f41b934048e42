#include "engine/render/resource/PixelRows.h"

#include <cstring>

namespace kivo::render {

std::shared_ptr<image::SurfaceDataBitmap> CopyPixels(const image::SurfaceData &from, const math3d::IntRect &part) {
    constexpr uint32_t alignShift = 2;
    uint32_t pixels = 0;
    const size_t pixelSize = from.GetPixelFormat().GetBytesPerPixel(pixels);
    if (pixels != 1) return nullptr;
    auto copy = image::SurfaceDataBitmap::Create(uint32_t(part.right - part.left), uint32_t(part.bottom - part.top),
                                                 from.GetPixelFormat(), alignShift);
    if (!copy) return nullptr;
    const uint8_t *row = from.GetData() + size_t(part.top) * from.GetPitch() + size_t(part.left) * pixelSize;
    for (uint32_t y = 0; y < copy->GetHeight(); ++y, row += from.GetPitch())
        std::memcpy(copy->GetData() + size_t(y) * copy->GetPitch(), row, copy->GetWidth() * pixelSize);
    return copy;
}

} // namespace kivo::render
