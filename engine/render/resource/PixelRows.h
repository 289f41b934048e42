#pragma once

#include "engine/kvimage/SurfaceDataBitmap.h"
#include "engine/math3d/Forward.h"
#include "engine/math3d/Rect.h"
#include "engine/render/resource/ITexture.h"

#include <cstdint>
#include <optional>
#include <span>

namespace kivo::render {

// A part of a picture as a new one, its rows aligned to 4 bytes. The rectangle lies inside, and no side is 0. Empty for
// formats without rows of whole pixels.
std::shared_ptr<image::SurfaceDataBitmap> CopyPixels(const image::SurfaceData &from, const math3d::IntRect &part);

// Pixels of any format and of the texture's size become its largest level, and the smaller ones follow. False when it
// can't be written. What was made of a `picture` that a reload has replaced goes nowhere.
bool WritePixels(ITexture &texture, std::shared_ptr<image::SurfaceData> pixels, std::optional<uint32_t> picture = {});
// The largest level alone, from all its pixels as the texture has them, 32 bits each. False when it can't be written.
bool WritePixels(ITexture &texture, std::span<const uint32_t> pixels);

} // namespace kivo::render
