#pragma once

#include "engine/common/ByteWriter.h"
#include "engine/kvimage/Mipmap.h"
#include "engine/kvimage/SurfaceData.h"

namespace kivo::image {

// Appends one surface of a level, with rows aligned to 2^rowAlignShift bytes. False if the surface is missing or has
// another size or format.
bool WriteSurface(common::ByteWriter &file, Mipmap *level, uint32_t surface, PixelFormat format, uint32_t width,
                  uint32_t height, uint32_t rowAlignShift);

// Returns the written bytes, or null if there are too many for a 32-bit size.
SharedBytes FinishFile(common::ByteWriter &file, uint32_t &size);

} // namespace kivo::image
