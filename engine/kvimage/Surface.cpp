/*
 * Implements a single image as a holder of shared SurfaceData. Operations that change the size or
 * convert the format produce new data, which replaces the old just when it is not null, so a
 * failure keeps the pixels.
 */
#include "engine/kvimage/Surface.h"

#include "engine/kvimage/SurfaceDataBitmap.h"

#include <bit>

namespace kivo::image {

std::shared_ptr<SurfaceData> ResizeToPowerOfTwo(const SurfaceData &data) {
    // A side that is a power of two stays: 100 x 64 becomes 128 x 64. Sides must not exceed 2^31,
    // the largest power that fits.
    uint32_t width = std::bit_ceil(data.GetWidth()), height = std::bit_ceil(data.GetHeight());
    bool already = width == data.GetWidth() && height == data.GetHeight();
    return already ? nullptr : data.Resize(width, height);
}

Surface::Surface(uint32_t width, uint32_t height, PixelFormat format, uint32_t alignShift)
    : data_(SurfaceDataBitmap::Create(width, height, format, alignShift)) {}

bool Surface::Take(std::shared_ptr<SurfaceData> data) {
    if (!data) return false;
    data_ = std::move(data);
    return true;
}

std::shared_ptr<Surface> Surface::GetSurface(uint32_t index) { return index ? nullptr : shared_from_this(); }

bool Surface::Convert(PixelFormat format) { return data_ && Take(data_->Convert(format)); }
bool Surface::ResizeToPowerOfTwo() { return data_ && Take(image::ResizeToPowerOfTwo(*data_)); }

std::shared_ptr<Surface> Surface::MakeNextMip() const {
    if (!data_) return nullptr;
    // Measured once on the first image and then handed down, so smaller levels do not judge alpha
    // by pixels that are already scaled.
    const AlphaUse use = alphaUse_ ? *alphaUse_ : AlphaUse::Of(*data_);
    std::shared_ptr<SurfaceData> data = ResizeToNextMip(*data_, use);
    if (!data) return nullptr;
    auto next = std::make_shared<Surface>(std::move(data));
    next->alphaUse_ = use;
    return next;
}

bool Surface::Downsample() {
    const std::shared_ptr<Surface> next = MakeNextMip();
    // Copies both the data and the alpha use. The assignment does not affect who owns this object,
    // so shared_from_this still works.
    if (next) *this = *next;
    return next != nullptr;
}

std::shared_ptr<Mipmap> Surface::CreateNextMip() const { return MakeNextMip(); }

std::shared_ptr<Mipmap> Surface::CreateConverted(PixelFormat format) const {
    std::shared_ptr<SurfaceData> data = data_ ? data_->Convert(format) : nullptr;
    return data ? std::make_shared<Surface>(std::move(data)) : nullptr;
}

} // namespace kivo::image
