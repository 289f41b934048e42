#pragma once

#include "engine/render/resource/ITexture.h"

#include <vector>

namespace kivo::render {

// A part of the window, in fractions of the window from the top left, and the size of its picture. Anything outside the
// window is left out. If the width or height is 0, the whole window is captured in its own size.
struct ScreenRegion {
    float x = 0, y = 0, width = 0, height = 0;
    TextureSize size;
};

// The whole window, scaled to `size` without filtering: each pixel is the nearest one.
struct ScreenPixels {
    TextureSize size;
    // 0xAARRGGBB, row by row from the top. The loader thread writes them, so do not read them before its task has
    // ended. Empty after a failure.
    std::vector<uint32_t> items;
};

} // namespace kivo::render
