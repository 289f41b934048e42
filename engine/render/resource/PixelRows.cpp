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

bool WritePixels(ITexture &texture, std::shared_ptr<image::SurfaceData> pixels, std::optional<uint32_t> revision) {
    if (texture.GetFormat() != pixels->GetPixelFormat()) pixels = pixels->Convert(texture.GetFormat());
    LockedPixels locked;
    if (!pixels || !texture.Lock(locked, false)) return false;
    // The main thread may have reloaded the texture in another size.
    const size_t rowSize = std::min(pixels->GetWidth(), uint32_t(locked.width)) * size_t(texture.GetBitsPerPixel()) / 8;
    const uint32_t rows = revision.value_or(locked.revision) == locked.revision ? uint32_t(locked.height) : 0;
    for (uint32_t y = 0; y < std::min(pixels->GetHeight(), rows); ++y)
        std::memcpy(locked.data + ptrdiff_t(y) * locked.pitch, pixels->GetData() + size_t(y) * pixels->GetPitch(),
                    rowSize);
    texture.GenerateMipmap(); // takes effect when the lock ends
    texture.Unlock();
    return true;
}

bool WritePixels(ITexture &texture, std::span<const uint32_t> pixels) {
    LockedPixels locked;
    if (!texture.Lock(locked, false)) return false;
    const auto width = size_t(locked.width);
    for (size_t y = 0; y < size_t(locked.height); ++y)
        std::memcpy(locked.data + ptrdiff_t(y) * locked.pitch, &pixels[y * width], width * sizeof(uint32_t));
    texture.Unlock();
    return true;
}

} // namespace kivo::render
