#pragma once

#include "engine/render/font/IFont.h"

#include <vector>

namespace kivo::render {

// The picture of a character. It is all white, so only its alpha is stored.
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

// Works in place, pixel by pixel, so the neighbors above and to the left are already blurred. The weight of a neighbor
// halves with each pixel of distance. Pixels outside the bitmap count as transparent.
void Blur(GlyphBitmap &bitmap, int32_t radius);

// A font has up to two images of a glyph: the plain one, and a stroke or a shadow behind it.
void FeatherPlain(GlyphBitmap &glyph, Feather feather);
// A ring of one pixel around the glyph.
GlyphBitmap MakeStroke(GlyphBitmap glyph, Feather feather);
// The glyph, moved two pixels to the right and down. Never feathered.
GlyphBitmap MakeShadow(const GlyphBitmap &glyph);

} // namespace kivo::render
