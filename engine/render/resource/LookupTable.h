#pragma once

#include "engine/kvimage/PixelFormat.h"

#include <memory>

namespace kivo::image {
class Pyramid;
}

namespace kivo::render {

// Makes a volume from a picture of its slices. The slices are squares, either in one column, or in rows in a square
// picture of 8, 64, 512 ... pixels. A `format` of 0 is that of the picture. Logs an error and returns null for other
// pictures.
std::shared_ptr<image::Pyramid> MakeLookupTable(const image::Pyramid &picture, const char *name,
                                                image::PixelFormat format);

} // namespace kivo::render
