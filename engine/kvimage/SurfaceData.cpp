#include "engine/kvimage/SurfaceData.h"

#include "engine/common/memory/Pooled.h"
#include "engine/kvimage/Converter.h"
#include "engine/kvimage/ConverterRegistry.h"
#include "engine/kvimage/SurfaceDataBitmap.h"
#include "engine/kvimage/SurfaceDataSharedMemory.h"

#include <algorithm>

namespace kivo::image {

namespace {

// Returns 0 if a pixel does not consist of whole bytes. Such rows cannot be flipped.
uint32_t WholeBytesPerPixel(PixelFormat format) {
    uint32_t pixels;
    uint32_t bytes = format.IsCompressed() ? 0 : format.GetBytesPerPixel(pixels);
    return bytes && pixels == 1 ? bytes : 0;
}

} // namespace

bool SurfaceData::FlipVertical() {
    if (!WholeBytesPerPixel(GetPixelFormat())) return false;
    size_t pitch = GetPitch();
    uint8_t *top = GetData();
    for (uint8_t *bottom = top + pitch * GetHeight(); top + pitch < bottom; top += pitch) {
        bottom -= pitch;
        std::swap_ranges(top, top + pitch, bottom);
    }
    return true;
}

bool SurfaceData::FlipHorizontal() {
    size_t size = WholeBytesPerPixel(GetPixelFormat());
    if (!size) return false;
    uint8_t *row = GetData();
    for (uint32_t y = 0; y < GetHeight(); ++y, row += GetPitch())
        for (uint8_t *left = row, *right = row + size * GetWidth(); left + size < right; left += size) {
            right -= size;
            std::swap_ranges(left, left + size, right);
        }
    return true;
}

std::shared_ptr<SurfaceData> SurfaceData::Convert(PixelFormat format) const {
    std::shared_ptr<const Converter> converter = ConverterRegistry::Instance().GetConverter(GetPixelFormat(), format);
    return converter ? converter->Convert(*this, format) : nullptr;
}

bool MemorySurfaceData::SetPixelFormat(PixelFormat format) {
    bool fits = format_.HasSamePixelSize(format);
    if (fits) format_ = format;
    return fits;
}

std::shared_ptr<SurfaceDataBitmap> SurfaceDataBitmap::Create(uint32_t width, uint32_t height, PixelFormat format,
                                                             uint32_t alignShift) {
    uint32_t pitch = format.GetPitch(width, alignShift), size = format.GetDataSize(width, height, alignShift);
    if (!pitch || (!size && height)) return nullptr;
    std::unique_ptr<uint8_t[]> pixels(new uint8_t[size]);
    return std::shared_ptr<SurfaceDataBitmap>(
        new SurfaceDataBitmap(std::move(pixels), size, format, width, height, pitch));
}

std::shared_ptr<SurfaceDataSharedMemory> SurfaceDataSharedMemory::Create(SharedBytes memory, size_t offset,
                                                                         PixelFormat format, uint32_t width,
                                                                         uint32_t height, uint32_t alignShift) {
    uint32_t size = format.GetDataSize(width, height, alignShift), pitch = format.GetPitch(width, alignShift);
    if (!size) return nullptr;
    return common::MakePooled<SurfaceDataSharedMemory>(std::move(memory), offset, size, format, width, height, pitch);
}

std::shared_ptr<SurfaceDataSharedMemory> SurfaceDataSharedMemory::Reinterpret(PixelFormat format) const {
    uint32_t width = GetWidth();
    if (!GetPixelFormat().HasSamePixelSize(format)) {
        uint32_t pixels;
        uint32_t bits = format.GetBitsPerPixel(pixels);
        if (!bits || format.IsCompressed()) return nullptr;
        width = uint32_t(uint64_t(GetPitch()) * 8 * pixels / bits);
    }
    return common::MakePooled<SurfaceDataSharedMemory>(memory_, offset_, GetSize(), format, width, GetHeight(),
                                                       GetPitch());
}

} // namespace kivo::image
