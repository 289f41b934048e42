#pragma once

#include "engine/kvimage/SurfaceDataBitmap.h"
#include "engine/math3d/Forward.h"
#include "engine/math3d/Rect.h"
#include "engine/render/resource/ITexture.h"

#include <cstdint>
#include <optional>
#include <span>

namespace kivo::render {

// Copies a part of an image, with rows aligned to 4 bytes. `part` must be inside the image and not be empty. Returns
// null for formats without rows of whole pixels.
std::shared_ptr<image::SurfaceDataBitmap> CopyPixels(const image::SurfaceData &from, const math3d::IntRect &part);

// Writes pixels to the largest level, and generates the smaller ones. The pixels may have any format, but must have the
// texture's size. False if the texture cannot be written. If `revision` is set, and the texture was reloaded after
// LockedPixels had that revision, the pixels are dropped.
bool WritePixels(ITexture &texture, std::shared_ptr<image::SurfaceData> pixels, std::optional<uint32_t> revision = {});
// Writes only the largest level. `pixels` are all its pixels, in the texture's format, which must have 32 bits. False
// if the texture cannot be written.
bool WritePixels(ITexture &texture, std::span<const uint32_t> pixels);

} // namespace kivo::render
