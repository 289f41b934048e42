#pragma once

#include "engine/kvimage/BitmapPtr.h"
#include "engine/kvimage/ImageFileType.h"
#include "engine/kvimage/SurfaceData.h"

#include <span>

// The common image files: BMP, JPEG, PNG, TGA, GIF and WebP.

namespace kivo::image {

// Empty for a broken file, for a size that so few bytes can't hold, and for any other type.
BitmapPtr ReadBitmapFile(ImageFileType type, std::span<const uint8_t> file);

// Empty, with a size of 0, for a bitmap that the type can't hold and for any other type. The flags are FreeImage's.
SharedBytes WriteBitmapFile(BitmapPtr bitmap, ImageFileType type, uint32_t &size, int flags = 0);

// A few bytes can claim a picture that fills the memory: its size is looked at before any pixel is read. Logs what
// it refuses.
bool IsReasonableSize(uint64_t pixels, uint32_t bitsPerPixel, size_t fileSize);

// TGA has a reader of our own: that of FreeImage 3.18 crashes on broken files.
BitmapPtr ReadTarga(std::span<const uint8_t> file);

} // namespace kivo::image
