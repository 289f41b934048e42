#include "platform/dialog/Canvas.h"

#include "platform/Fonts.h"
#include "platform/Utf8.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <ft2build.h>
#include <map>
#include <vector>
#include FT_FREETYPE_H

namespace platform::dialog {

namespace {

struct Glyph {
    int left = 0; // from the pen to the left edge of the picture
    int top = 0;  // from the base line up to the top edge of the picture
    int advance = 0;
    Size size;
    std::vector<uint8_t> coverage;
};

// Each file is opened once, and stays open until the process ends.
FT_Face Open(const std::optional<FontFile> &file) {
    static auto &faces = *new std::map<std::pair<std::string, int>, FT_Face>;
    if (!file) return nullptr;
    const auto [face, isNew] = faces.try_emplace({file->path, file->index});
    if (isNew && FT_New_Face(GetFreeType(), file->path.c_str(), file->index, &face->second) != 0)
        face->second = nullptr;
    return face->second;
}

FT_Face FindFace(char32_t character, bool isFixedWidth) {
    static const FT_Face usual = Open(FindFont("黑体", false, false));
    FT_Face wanted = usual;
    if (isFixedWidth) {
        static const FT_Face fixed = Open(FindFont("monospace", false, false));
        wanted = fixed;
    } else if (character >= 0x2000 && character < 0x2070) {
        // Dashes, quotation marks and the apostrophe, which are as wide as an ideograph in a Chinese font.
        static const FT_Face western = Open(FindFont("sans-serif", false, false));
        wanted = western;
    }
    for (const FT_Face face : {wanted, usual})
        if (face && FT_Get_Char_Index(face, character)) return face;
    const FT_Face other = Open(FindFontWithCharacter(character));
    return other ? other : wanted;
}

Glyph Render(char32_t character, Font font) {
    if (character == '\t') return {.advance = 4 * Render(' ', font).advance};
    const FT_Face face = character < ' ' ? nullptr : FindFace(character, font.isFixedWidth);
    if (!face) return {};
    if (FT_Set_Pixel_Sizes(face, 0, FT_UInt(font.size)) != 0 ||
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

// The glyphs of one font that have been used so far.
class Glyphs {
public:
    static Glyphs &Of(Font font) {
        static std::map<Font, Glyphs> fonts;
        return fonts.try_emplace(font, font).first->second;
    }
    explicit Glyphs(Font font) : font_(font) {}

    const Glyph &Take(std::string_view &text) {
        const char32_t character = TakeUtf8Character(text);
        std::optional<Glyph> &glyph = character < ascii_.size() ? ascii_[character] : others_[character];
        if (!glyph) glyph = Render(character, font_);
        return *glyph;
    }

private:
    Font font_;
    std::array<std::optional<Glyph>, 128> ascii_;
    std::map<char32_t, std::optional<Glyph>> others_;
};

} // namespace

Rect Canvas::ToPixels(const Rect &area) const {
    return {area.left * scale_, area.top * scale_, area.right * scale_, area.bottom * scale_};
}

void Canvas::SetClip(const Rect &unscaled) {
    const Rect area = ToPixels(unscaled);
    clip_ = {std::max(area.left, whole_.left), std::max(area.top, whole_.top), std::min(area.right, whole_.right),
             std::min(area.bottom, whole_.bottom)};
}

void Canvas::Blend(int x, int y, Color color, int coverage) {
    if (x < clip_.left || x >= clip_.right || y < clip_.top || y >= clip_.bottom) return;
    uint32_t &pixel = At(x, y);
    // Red and blue are mixed in one product.
    const auto share = uint32_t(coverage + (coverage >> 7)); // 0 to 256
    const auto mix = [&](uint32_t mask) {
        return ((color & mask) * share + (pixel & mask) * (256 - share)) >> 8 & mask;
    };
    pixel = mix(0xFF00FF) | mix(0x00FF00);
}

void Canvas::Fill(const Rect &unscaled, Color color, int cornerRadius) {
    const Rect area = ToPixels(unscaled);
    const int radius = std::min({cornerRadius * scale_, (area.right - area.left) / 2, (area.bottom - area.top) / 2});
    // How far a pixel's center is outside the range between the centers of the corner circles.
    auto beyond = [radius](int at, int first, int end) {
        return std::max({first + radius - at - 0.5, at + 0.5 + radius - end, 0.0});
    };
    const int left = std::max(area.left, clip_.left), right = std::min(area.right, clip_.right);
    for (int y = std::max(area.top, clip_.top); y < std::min(area.bottom, clip_.bottom) && left < right; ++y) {
        const double dy = beyond(y, area.top, area.bottom);
        if (!dy) std::fill_n(&At(left, y), right - left, color);
        for (int x = left; dy && x < right; ++x) {
            const double dx = beyond(x, area.left, area.right);
            Blend(x, y, color, dx ? int(255 * std::clamp(radius + 0.5 - std::hypot(dx, dy), 0.0, 1.0)) : 255);
        }
    }
}

void Canvas::DrawText(Point corner, std::string_view text, Color color, Font font) {
    Glyphs &measured = Glyphs::Of(font); // widths at scale 1, by which the caret is placed
    font.size *= scale_;
    Glyphs &drawn = Glyphs::Of(font);
    const int baseline = corner.y * scale_ + font.size * 7 / 8;
    for (int pen = corner.x * scale_; !text.empty() && pen < clip_.right;) {
        std::string_view same = text;
        const Glyph &glyph = drawn.Take(text);
        const int left = pen + glyph.left, top = baseline - glyph.top;
        pen += measured.Take(same).advance * scale_;
        if (left + glyph.size.width <= clip_.left) continue;
        const uint8_t *coverage = glyph.coverage.data();
        for (int y = top; y < top + glyph.size.height; ++y)
            for (int x = left; x < left + glyph.size.width; ++x, ++coverage)
                if (*coverage) Blend(x, y, color, *coverage);
    }
}

int Canvas::MeasureText(std::string_view text, Font font) {
    Glyphs &glyphs = Glyphs::Of(font);
    int width = 0;
    while (!text.empty()) width += glyphs.Take(text).advance;
    return width;
}

size_t Canvas::FindGap(std::string_view text, int x, Font font) {
    Glyphs &glyphs = Glyphs::Of(font);
    for (std::string_view rest = text; !rest.empty();) {
        const size_t before = text.size() - rest.size();
        const int advance = glyphs.Take(rest).advance;
        if (2 * x < advance) return before;
        x -= advance;
    }
    return text.size();
}

} // namespace platform::dialog
