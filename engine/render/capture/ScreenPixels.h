#pragma once

#include "engine/render/resource/ITexture.h"

#include <vector>

namespace kivo::render {

// A part of the window, in fractions of it from the top left, and the size that its picture shall have. What reaches
// over the window's edge is left out. Without a width or a height it is the whole window, in the size that that has.
struct ScreenRegion {
    float x = 0, y = 0, width = 0, height = 0;
    TextureSize size;
};

// The whole window in the size that the caller names, each pixel the nearest one.
struct ScreenPixels {
    TextureSize size;
    // 0xAARRGGBB, row after row from the top. The loader's until its task has ended; empty after a failure.
    std::vector<uint32_t> items;
};

} // namespace kivo::render
