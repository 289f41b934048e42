#pragma once

#include "uikit/base/Color.h"
#include "uikit/font/FontFreeType.h"

namespace cocos2d {

class Texture2D;

// The pixels of a whole text, top row first. Alpha is not premultiplied.
struct TextPicture {
    // Empty if a side is not above 0. Also empty, with an error in the log, if no texture can be that large.
    static TextPicture create(int64_t width, int64_t height, const Color4B &background);

    bool isEmpty() const { return pixels.empty(); }
    const Color4B &at(int x, int y) const { return pixels[size_t(y) * size_t(width) + size_t(x)]; }
    // Returns false if the picture is empty or the texture cannot be created.
    bool moveInto(Texture2D &texture) &&;

    // Calls paint(pixel, coverage) for the part of the glyph that is inside the picture. `left` and `top` are the
    // glyph's top left corner.
    void drawGlyph(const GlyphBitmap &glyph, int64_t left, int64_t top, auto paint) {
        if (!glyph.pixels) return;
        const int64_t right = std::min<int64_t>(left + glyph.width, width);
        const int64_t bottom = std::min<int64_t>(top + glyph.height, height);
        for (int64_t y = std::max<int64_t>(top, 0); y < bottom; ++y)
            for (int64_t x = std::max<int64_t>(left, 0); x < right; ++x)
                paint(pixels[size_t(y * width + x)], glyph.pixels[(y - top) * glyph.width + x - left]);
    }

    int width = 0;
    int height = 0;
    std::vector<Color4B> pixels;
    // Rows of `height` that are above and below the text's box, for letters that extend beyond their line.
    int above = 0, below = 0;
};

} // namespace cocos2d
