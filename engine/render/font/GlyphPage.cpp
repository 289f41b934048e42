#include "engine/render/font/GlyphPage.h"

#include "engine/device/KivoDevice.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/render/resource/TextureMgr.h"

#include <cstring>

namespace kivo::render {
namespace {

// Writes white pixels, with the highest `alphaBits` of each alpha in the top bits. Transparent pixels are white as
// well, otherwise edges would get darker.
template <class Pixel, int alphaBits>
void WriteRow(const uint8_t *alpha, uint8_t *row) {
    constexpr int colorBits = 8 * sizeof(Pixel) - alphaBits;
    Pixel pixels[GlyphPage::kSize];
    for (Pixel &pixel : pixels)
        pixel = Pixel(uint32_t(*alpha++ >> (8 - alphaBits)) << colorBits | ((1u << colorBits) - 1));
    std::memcpy(row, pixels, sizeof pixels);
}

auto FindRowWriter(image::PixelFormat format) {
    if (format == image::PF_A8R8G8B8 || format == image::PF_A8B8G8R8) return WriteRow<uint32_t, 8>;
    if (format == image::PF_A8L8) return WriteRow<uint16_t, 8>;
    return format == image::PF_A4B4G4R4 ? WriteRow<uint16_t, 4> : nullptr;
}

} // namespace

GlyphPage::GlyphPage(image::PixelFormat format) : bitmap_{kSize, kSize, 0, 0, std::vector<uint8_t>(kSize * kSize)} {
    if (device::KivoDevice::Current())
        texture_ = TextureMgr::Instance().CreateEmptyTexture("font", {format, kSize, kSize, TextureUsage::Plain, 1});
}

const FontImage *GlyphPage::Allocate(int32_t width, int32_t height, TextPoint offset) {
    const bool needsShelf = cursor_ + width > kSize;
    const int32_t x = needsShelf ? kGap : cursor_, y = needsShelf ? lowestEdge_ : shelfTop_;
    if (x + width > kSize || y + height > kSize) return nullptr;
    cursor_ = x + width;
    shelfTop_ = y;
    lowestEdge_ = std::max(lowestEdge_, y + height);
    return &images_.emplace_back(texture_.get(), math3d::IntRect{x, y, x + width - kGap, y + height - kGap}, offset);
}

void GlyphPage::Blit(const FontImage &image, const GlyphBitmap &picture) {
    const math3d::IntRect &rect = image.GetRect();
    for (int32_t y = 0; y < picture.height; ++y)
        std::copy_n(picture.alpha.data() + y * picture.width, picture.width, &bitmap_.At(rect.left, rect.top + y));
    MarkChanged(rect.top, rect.bottom);
}

void GlyphPage::MarkChanged(int32_t top, int32_t bottom) {
    changedTop_ = std::min(changedTop_, top);
    changedBottom_ = std::max(changedBottom_, bottom);
}

void GlyphPage::Upload() {
    if (changedTop_ >= changedBottom_ || !texture_) return;
    const math3d::IntRect rows{0, std::exchange(changedTop_, kSize), kSize, std::exchange(changedBottom_, 0)};
    const auto writeRow = FindRowWriter(texture_->GetFormat());
    LockedPixels pixels;
    if (!writeRow || !texture_->Lock(pixels, false, 0, 0, &rows)) return;
    for (int32_t y = 0; y < pixels.height; ++y) writeRow(&bitmap_.At(0, rows.top + y), pixels.data + y * pixels.pitch);
    texture_->Unlock();
}

} // namespace kivo::render
