#pragma once

#include "engine/render/font/IFont.h"

#include <vector>

namespace kivo::render {

// The picture of a character. It is white all over, so a pixel is just its alpha.
struct GlyphBitmap {
    int32_t width = 0, height = 0;
    int32_t left = 0, top = 0;  // from the pen on the baseline to its top left; up is negative
    std::vector<uint8_t> alpha; // row after row from the top

    uint8_t &At(int32_t x, int32_t y) { return alpha[size_t(y * width + x)]; }
    uint8_t At(int32_t x, int32_t y) const { return alpha[size_t(y * width + x)]; }
};

struct Feather {
    int32_t radius = 0;
    FeatherMode mode = FeatherMode::All;
};

// In place and pixel by pixel, so that what lies above and to the left counts as it has become. A neighbour weighs half
// as much for each step that it is away; outside there is nothing.
void Blur(GlyphBitmap &bitmap, int32_t radius);

// The three images that a font makes of a glyph.
void FeatherPlain(GlyphBitmap &glyph, Feather feather);
// A ring of one pixel round it.
GlyphBitmap MakeStroke(GlyphBitmap glyph, Feather feather);
// The glyph two pixels further right and down. It is never feathered.
GlyphBitmap MakeShadow(const GlyphBitmap &glyph);

} // namespace kivo::render
