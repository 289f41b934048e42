#pragma once

#include "engine/kvimage/PixelFormat.h"

#include <memory>

namespace kivo::image {
class Pyramid;
}

namespace kivo::render {

// The volume that a picture of its slices stands for. They are squares, either one below the other, or in rows of a
// square picture of 8, 64, 512 ... pixels. Without a format the picture's own. Empty, and logged, for other pictures.
std::shared_ptr<image::Pyramid> MakeLookupTable(const image::Pyramid &picture, const char *name,
                                                image::PixelFormat format);

} // namespace kivo::render
