#include "engine/render/font/GlyphBitmap.h"

#include <algorithm>

namespace kivo::render {
namespace {

GlyphBitmap MakeEmpty(int32_t width, int32_t height, int32_t left, int32_t top) {
    return {width, height, left, top, std::vector<uint8_t>(size_t(width * height))};
}

// Returns a bitmap that is opaque where the glyph is solid, and one pixel further in every direction.
GlyphBitmap Outline(const GlyphBitmap &glyph) {
    constexpr uint8_t solid = 66; // lowest alpha that counts as solid
    GlyphBitmap outline = MakeEmpty(glyph.width + 2, glyph.height + 2, glyph.left - 1, glyph.top - 1);
    for (int32_t y = 0; y < glyph.height; ++y)
        for (int32_t x = 0; x < glyph.width; ++x)
            for (int32_t row = y; row < y + 3 && glyph.At(x, y) >= solid; ++row)
                std::fill_n(&outline.At(x, row), 3, 255);
    return outline;
}

} // namespace

void Blur(GlyphBitmap &bitmap, int32_t radius) {
    if (radius <= 0) return;
    constexpr int32_t widest = 16; // pixels further away have no visible weight
    const int32_t reach = std::min(radius, widest);
    const auto weigh = [reach](int32_t dx, int32_t dy) {
        const int32_t halvings = std::abs(dx) + std::abs(dy);
        return halvings < 2 * reach ? uint64_t(1) << (2 * reach - halvings) : 0; // the four corners are left out
    };
    uint64_t total = 0;
    for (int32_t dy = -reach; dy <= reach; ++dy)
        for (int32_t dx = -reach; dx <= reach; ++dx) total += weigh(dx, dy);

    for (int32_t y = 0; y < bitmap.height; ++y)
        for (int32_t x = 0; x < bitmap.width; ++x) {
            uint64_t sum = 0;
            for (int32_t row = std::max(y - reach, 0); row <= std::min(y + reach, bitmap.height - 1); ++row)
                for (int32_t column = std::max(x - reach, 0); column <= std::min(x + reach, bitmap.width - 1); ++column)
                    sum += weigh(column - x, row - y) * bitmap.At(column, row);
            bitmap.At(x, y) = uint8_t(sum / total);
        }
}

void FeatherPlain(GlyphBitmap &glyph, Feather feather) {
    if (feather.mode == FeatherMode::All || feather.mode == FeatherMode::Inner) Blur(glyph, feather.radius);
}

GlyphBitmap MakeStroke(GlyphBitmap glyph, Feather feather) {
    GlyphBitmap stroke = Outline(glyph);
    if (feather.mode == FeatherMode::All || feather.mode == FeatherMode::Outer) Blur(stroke, feather.radius);
    FeatherPlain(glyph, feather);
    // Cut the glyph out of the stroke, so that the stroke does not show through a translucent text.
    for (int32_t y = 0; y < glyph.height; ++y)
        for (int32_t x = 0; x < glyph.width; ++x)
            stroke.At(x + 1, y + 1) = uint8_t((255 - glyph.At(x, y)) * stroke.At(x + 1, y + 1) / 255);
    return stroke;
}

GlyphBitmap MakeShadow(const GlyphBitmap &glyph) {
    GlyphBitmap shadow = MakeEmpty(glyph.width + 1, glyph.height + 1, glyph.left + 1, glyph.top + 1);
    for (int32_t y = 0; y < glyph.height; ++y)
        for (int32_t x = 0; x < glyph.width; ++x) shadow.At(x + 1, y + 1) = glyph.At(x, y);
    return shadow;
}

} // namespace kivo::render
