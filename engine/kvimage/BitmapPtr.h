#pragma once

#include <memory>

struct FIBITMAP;

namespace kivo::image {

struct BitmapRelease {
    void operator()(FIBITMAP *bitmap) const;
};
// Owns a FreeImage bitmap. Its first row in memory is the bottom row of the image.
using BitmapPtr = std::unique_ptr<FIBITMAP, BitmapRelease>;

} // namespace kivo::image
