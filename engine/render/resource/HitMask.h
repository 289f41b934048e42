#pragma once

#include "engine/render/resource/ITexture.h"

#include <vector>

namespace kivo::image {
class SurfaceData;
}

namespace kivo::render {

// Stores where a picture is transparent, for clicks, with one bit per pixel. An empty mask is opaque everywhere.
class HitMask {
public:
    HitMask() = default;
    // Makes the mask of a picture, scaled to `size`. Empty if the pixels cannot be read.
    HitMask(std::shared_ptr<image::SurfaceData> pixels, TextureSize size);

    bool IsEmpty() const { return transparent_.empty(); }
    // True if the picture is opaque at u, v, from 0,0 at the top left to 1,1. False outside.
    bool Test(float u, float v) const;

private:
    TextureSize size_;
    std::vector<bool> transparent_; // row after row
};

} // namespace kivo::render
