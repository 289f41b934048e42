#pragma once

#include "uikit/base/Geometry.h"
#include "uikit/font/Font.h"

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

struct FT_SizeRec_;

namespace cocos2d {

class FontFace;

struct GlyphBitmap {
    int left = 0; // from the pen to the first column
    int top = 0;  // from the baseline up to the first row
    int width = 0;
    int height = 0;
    int advance = 0;
    // Coverage in rows without gaps, top row first, one byte per texel. With an outline there are two bytes: the letter
    // with its outline, then the letter alone. Belongs to the font, and is valid until it draws its next glyph.
    const uint8_t *pixels = nullptr;

    // y points down.
    Rect getRect() const { return {float(left), float(-top), float(width), float(height)}; }
};

struct FontStyle {
    int outlineSize = 0;
    bool distanceField = false; // letters can be scaled, and have a clear margin for that
    bool glows = false;         // texels store the distance to the letter's edge: 128 on it, 0 where the glow ends

    auto operator<=>(const FontStyle &) const = default;
};

// A TrueType font at one size, which is the em in pixels. It has no letters if the size is too large for any texture.
// Letters that have been drawn are cached, so a text that changes does not render them again.
class FontFreeType : public Font {
public:
    // Returns the font that all users of this face, size and style share. `fontName` is as for FontFace::open(). Null
    // if that fails.
    static RefPtr<FontFreeType> get(const std::string &fontName, int fontSize, const FontStyle &style = {});
    // Like get(), but uses the nearest installed font if the font is not available.
    static RefPtr<FontFreeType> getOrSubstitute(const std::string &fontName, int fontSize);
    // Unused fonts are kept until this is called, or until there are too many.
    static void purgeCachedData();

    FontFreeType(std::shared_ptr<FontFace> face, std::string fontName, int fontSize, const FontStyle &style = {});
    ~FontFreeType() override;

    RefPtr<FontAtlas> createFontAtlas() override;
    int getFontMaxHeight() const override { return _lineHeight; }
    // Measures each pair only once.
    int getKerning(char16_t first, char16_t second) override;

    // Returns this font, or an installed one if this font lacks the character. That one has the same size and style,
    // and the same baseline. Null if there is none. The result lives as long as this font.
    FontFreeType *findFontFor(char16_t code);
    // A glyph that is wider or higher than `largestSide` is measured, but not drawn.
    GlyphBitmap getGlyphBitmap(char16_t code, int largestSide);
    GlyphBitmap measureGlyph(char16_t code) { return getGlyphBitmap(code, 0); }
    // Logs that letters are left out because no page of this size can hold them. Logs this once for each font and size.
    void logTooLarge(int pageSize) const;

    // Distance from the top of a line to its baseline.
    int getFontAscender() const { return _ascender; }
    int getOutlineSize() const { return _style.outlineSize; }
    bool isDistanceFieldEnabled() const { return _style.distanceField; }
    bool hasLetters() const { return _size; }

private:
    struct Letter {
        GlyphBitmap measured; // without pixels
        std::optional<GlyphBitmap> drawn;
        std::vector<uint8_t> pixels;
    };

    static RefPtr<FontFreeType> share(const std::shared_ptr<FontFace> &face, const std::string &fontName, int fontSize,
                                      const FontStyle &style);
    int getGlowReach() const;
    // Returns false for a blank, and for a letter that the font lacks.
    bool loadGlyph(char16_t code, GlyphBitmap &glyph);
    void draw(Letter &letter);
    void renderPlain(GlyphBitmap &glyph);
    void renderOutlined(GlyphBitmap &glyph);

    const std::shared_ptr<FontFace> _face;
    const std::string _fontName;
    const int _fontSize;
    FontStyle _style;
    FT_SizeRec_ *_size = nullptr;
    int _lineHeight = 0;
    int _ascender = 0;
    std::unordered_map<uint32_t, int> _kernings;
    std::map<FontFace *, RefPtr<FontFreeType>> _fallbacks;
    std::unordered_map<char16_t, Letter> _letters;
    size_t _letterBytes = 0; // size of all their pixels
    std::vector<uint8_t> _outlined;
};

} // namespace cocos2d
