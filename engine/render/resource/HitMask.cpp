#include "engine/render/resource/HitMask.h"

#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/SurfaceDataBitmap.h"
#include "engine/render/resource/TexturePart.h"

#include <algorithm>

namespace kivo::render {

HitMask::HitMask(std::shared_ptr<image::SurfaceData> pixels, TextureSize size) : size_(size) {
    const auto width = uint32_t(size.width), height = uint32_t(size.height);
    if (pixels && pixels->GetPixelFormat() != image::PF_A8R8G8B8) pixels = pixels->Convert(image::PF_A8R8G8B8);
    if (pixels && (pixels->GetWidth() != width || pixels->GetHeight() != height))
        pixels = pixels->Resize(width, height);
    if (!pixels) return;
    transparent_.resize(size_t(width) * height);
    auto bit = transparent_.begin();
    for (size_t y = 0; y < height; ++y) {
        const uint8_t *row = pixels->GetData() + y * pixels->GetPitch();
        for (size_t x = 0; x < width; ++x) *bit++ = row[4 * x + 3] == 0;
    }
}

bool HitMask::Test(float u, float v) const {
    if (!IsOnTexture(u, v)) return false;
    if (IsEmpty()) return true;
    // The right and bottom edges belong to the last pixels.
    auto toPixel = [](float part, int32_t count) { return size_t(std::min(int32_t(part * float(count)), count - 1)); };
    return !transparent_[toPixel(u, size_.width) + size_t(size_.width) * toPixel(v, size_.height)];
}

} // namespace kivo::render
