#pragma once

#include "engine/kvimage/BitmapPtr.h"
#include "engine/kvimage/ImageFileType.h"
#include "engine/kvimage/SurfaceData.h"

#include <span>

// The common image files: BMP, JPEG, PNG, TGA, GIF and WebP.

namespace kivo::image {

// Returns null if the file is damaged or has another type, or if it is too short for the size that it claims to have.
BitmapPtr ReadBitmapFile(ImageFileType type, std::span<const uint8_t> file);

// Returns null and a size of 0 if the type cannot store the bitmap, or is not one of these. `flags` are FreeImage's.
SharedBytes WriteBitmapFile(BitmapPtr bitmap, ImageFileType type, uint32_t &size, int flags = 0);

// Call before reading any pixels, because a few bytes can claim to be an image that fills the memory. Logs an error if
// the size is not reasonable.
bool IsReasonableSize(uint64_t pixels, uint32_t bitsPerPixel, size_t fileSize);

// We have our own reader for TGA, because FreeImage 3.18 crashes on damaged files.
BitmapPtr ReadTarga(std::span<const uint8_t> file);

} // namespace kivo::image
