#pragma once

#include "engine/render/resource/ITexture.h"

#include <vector>

namespace kivo::image {
class SurfaceData;
}

namespace kivo::render {

// Where a picture is transparent, for clicks: a bit a pixel. An empty mask is opaque everywhere.
class HitMask {
public:
    HitMask() = default;
    // Of the picture stretched to that size. Empty when its pixels can't be read.
    HitMask(std::shared_ptr<image::SurfaceData> pixels, TextureSize size);

    bool IsEmpty() const { return transparent_.empty(); }
    // From 0, 0 at the top left to 1, 1. Outside is no hit.
    bool Test(float u, float v) const;

private:
    TextureSize size_;
    std::vector<bool> transparent_; // row after row
};

} // namespace kivo::render
