#include "platform/dialog/Canvas.h"

#include "platform/Fonts.h"
#include "platform/Utf8.h"

#include <algorithm>
#include <cmath>
#include <ft2build.h>
#include <map>
#include <vector>
#include FT_FREETYPE_H

namespace platform::dialog {

namespace {

struct Glyph {
    int left = 0; // of the picture, from the pen
    int top = 0;  // of the picture, up from the base line
    int advance = 0;
    Size size;
    std::vector<uint8_t> coverage;
};

// Until the process ends.
std::vector<FT_Face> OpenFaces() {
    std::vector<FT_Face> faces;
    FT_Library library;
    if (FT_Init_FreeType(&library) != 0) return faces;
    for (const char *family : {"黑体", "sans-serif"}) {
        const auto file = FindFont(family, false, false);
        if (FT_Face face; file && FT_New_Face(library, file->path.c_str(), file->index, &face) == 0)
            faces.push_back(face);
    }
    return faces;
}

Glyph Render(char32_t character, int size) {
    static const auto &faces = *new std::vector<FT_Face>(OpenFaces());
    if (faces.empty()) return {};
    const auto found = std::ranges::find_if(faces, [&](FT_Face face) { return FT_Get_Char_Index(face, character); });
    const FT_Face face = found == faces.end() ? faces.front() : *found;
    if (FT_Set_Pixel_Sizes(face, 0, FT_UInt(size)) != 0 ||
        FT_Load_Char(face, character, FT_LOAD_RENDER | FT_LOAD_NO_BITMAP | FT_LOAD_TARGET_LIGHT) != 0)
        return {};
    const FT_GlyphSlot slot = face->glyph;
    const FT_Bitmap &bitmap = slot->bitmap;
    Glyph glyph{
        slot->bitmap_left, slot->bitmap_top, int(slot->advance.x + 32) >> 6, {int(bitmap.width), int(bitmap.rows)}};
    for (int row = 0; row < glyph.size.height; ++row) {
        const uint8_t *start = bitmap.buffer + row * bitmap.pitch;
        glyph.coverage.insert(glyph.coverage.end(), start, start + bitmap.width);
    }
    return glyph;
}

const Glyph &TakeGlyph(std::string_view &text, int size) {
    static std::map<std::pair<char32_t, int>, Glyph> glyphs;
    const char32_t character = TakeUtf8Character(text);
    const auto [glyph, isNew] = glyphs.try_emplace({character, size});
    if (isNew) glyph->second = Render(character, size);
    return glyph->second;
}

} // namespace

void Canvas::SetClip(const Rect &area) {
    clip_ = {std::max(area.left, 0), std::max(area.top, 0), std::min(area.right, size_.width),
             std::min(area.bottom, size_.height)};
}

void Canvas::Blend(int x, int y, Colour colour, int coverage) {
    if (x < clip_.left || x >= clip_.right || y < clip_.top || y >= clip_.bottom) return;
    uint32_t &pixel = pixels_[size_t(y * size_.width + x)];
    uint32_t mixed = 0;
    for (int shift = 0; shift < 32; shift += 8) {
        const int below = pixel >> shift & 0xFF, above = (colour | 0xFF000000) >> shift & 0xFF;
        mixed |= uint32_t(below + (above - below) * coverage / 255) << shift;
    }
    pixel = mixed;
}

void Canvas::Fill(const Rect &area, Colour colour, int cornerRadius) {
    const int radius = std::min({cornerRadius, (area.right - area.left) / 2, (area.bottom - area.top) / 2});
    // How far a pixel's middle lies beyond the middles of the corners' circles.
    auto beyond = [radius](int at, int first, int end) {
        return std::max({first + radius - at - 0.5, at + 0.5 + radius - end, 0.0});
    };
    for (int y = area.top; y < area.bottom; ++y)
        for (int x = area.left; x < area.right; ++x) {
            const double dx = beyond(x, area.left, area.right), dy = beyond(y, area.top, area.bottom);
            const double coverage = dx && dy ? std::clamp(radius + 0.5 - std::hypot(dx, dy), 0.0, 1.0) : 1;
            Blend(x, y, colour, int(coverage * 255));
        }
}

void Canvas::DrawText(Point corner, std::string_view text, Colour colour, int size) {
    const int baseline = corner.y + size * 7 / 8;
    while (!text.empty() && corner.x < clip_.right) {
        const Glyph &glyph = TakeGlyph(text, size);
        for (int row = 0; row < glyph.size.height; ++row)
            for (int column = 0; column < glyph.size.width; ++column)
                Blend(corner.x + glyph.left + column, baseline - glyph.top + row, colour,
                      glyph.coverage[size_t(row * glyph.size.width + column)]);
        corner.x += glyph.advance;
    }
}

int Canvas::MeasureText(std::string_view text, int size) {
    int width = 0;
    while (!text.empty()) width += TakeGlyph(text, size).advance;
    return width;
}

} // namespace platform::dialog
