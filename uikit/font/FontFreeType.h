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
    // Rows without gaps, the top one first: a byte of coverage a texel. With an outline two: the letter with its
    // outline, then the letter alone. They are the font's, until its next glyph.
    const uint8_t *pixels = nullptr;

    // y points down.
    Rect getRect() const { return {float(left), float(-top), float(width), float(height)}; }
};

struct FontStyle {
    int outlineSize = 0;
    bool distanceField = false; // its letters will be scaled, and get a clear margin for that
    bool glows = false;         // texels tell the distance from the letter's edge: 128 on it, 0 where the glow ends

    auto operator<=>(const FontStyle &) const = default;
};

// A TrueType font at one size, the em in pixels. At a size that no texture could hold it has no letters. It remembers
// those that it has drawn, so a text that changes costs none anew.
class FontFreeType : public Font {
public:
    // The one that all share who ask for that face, size and style. The name is as for FontFace::open; null when that
    // fails.
    static RefPtr<FontFreeType> get(const std::string &fontName, int fontSize, const FontStyle &style = {});
    // The same with the nearest installed font in place of one that cannot be had.
    static RefPtr<FontFreeType> getOrSubstitute(const std::string &fontName, int fontSize);
    // Those that nobody uses are kept until this, or until there are too many.
    static void purgeCachedData();

    FontFreeType(std::shared_ptr<FontFace> face, std::string fontName, int fontSize, const FontStyle &style = {});
    ~FontFreeType() override;

    RefPtr<FontAtlas> createFontAtlas() override;
    int getFontMaxHeight() const override { return _lineHeight; }
    // FreeType is asked once for each pair.
    int getKerning(char16_t first, char16_t second) override;

    // This font, or an installed one that stands in for it where it lacks the character: in the same size and style,
    // and on the same baseline. Null when there is none. It lives as long as this font does.
    FontFreeType *findFontFor(char16_t code);
    // A glyph that is wider or higher than `largestSide` is only measured.
    GlyphBitmap getGlyphBitmap(char16_t code, int largestSide);
    GlyphBitmap measureGlyph(char16_t code) { return getGlyphBitmap(code, 0); }
    // Letters that are left out since no page of this size holds them. Once for each font and size.
    void tellTooLarge(int pageSize) const;

    int getFontAscender() const { return _ascender; }
    int getOutlineSize() const { return _style.outlineSize; }
    bool isDistanceFieldEnabled() const { return _style.distanceField; }
    bool hasLetters() const { return _size; }

private:
    struct Letter {
        GlyphBitmap measured; // only
        std::optional<GlyphBitmap> drawn;
        std::vector<uint8_t> pixels;
    };

    static RefPtr<FontFreeType> share(const std::shared_ptr<FontFace> &face, const std::string &fontName, int fontSize,
                                      const FontStyle &style);
    int getGlowReach() const;
    // False for a blank or a letter that the face lacks.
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
    std::map<FontFace *, RefPtr<FontFreeType>> _standIns;
    std::unordered_map<char16_t, Letter> _letters;
    size_t _letterBytes = 0; // of their pixels
    std::vector<uint8_t> _outlined;
};

} // namespace cocos2d
