#pragma once

#include "engine/kvimage/SurfaceDataBitmap.h"

#include <algorithm>
#include <cstring>

namespace kivo::image {

// Decodes an image that consists of 4 x 4 blocks, stored row by row. `decode` writes 16 pixels of `pixelSize` bytes. It
// only gets complete blocks, and does not have to handle the edges of the image. Returns null if the source has fewer
// blocks than its size requires.
template <size_t pixelSize, void decode(const uint8_t *block, uint8_t *pixels, size_t pitch)>
std::shared_ptr<SurfaceData> DecodeBlocks(const SurfaceData &source, PixelFormat target) {
    constexpr size_t kSide = 4, kRowSize = kSide * pixelSize;
    size_t width = source.GetWidth(), height = source.GetHeight();
    size_t blockSize = source.GetPixelFormat().GetBytesPerBlock();
    uint32_t needed = source.GetPixelFormat().GetDataSize(source.GetWidth(), source.GetHeight(), 0);
    std::shared_ptr<SurfaceData> result = SurfaceDataBitmap::Create(source.GetWidth(), source.GetHeight(), target, 2);
    if (!result || !needed || source.GetSize() < needed) return nullptr;

    const uint8_t *block = source.GetData();
    size_t pitch = result->GetPitch();
    for (size_t y = 0; y < height; y += kSide) {
        uint8_t *row = result->GetData() + y * pitch;
        size_t rows = std::min(kSide, height - y), x = 0;
        if (rows == kSide)
            for (; x + kSide <= width; x += kSide, block += blockSize) decode(block, row + x * pixelSize, pitch);
        for (; x < width; x += kSide, block += blockSize) {
            uint8_t whole[kSide * kRowSize];
            decode(block, whole, kRowSize);
            for (size_t i = 0; i < rows; ++i)
                std::memcpy(row + i * pitch + x * pixelSize, whole + i * kRowSize,
                            std::min(kSide, width - x) * pixelSize);
        }
    }
    return result;
}

} // namespace kivo::image
