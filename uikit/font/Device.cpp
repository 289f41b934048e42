#include "uikit/font/Device.h"

#include "uikit/base/Configuration.h"
#include "uikit/base/StringUtils.h"
#include "uikit/font/FontFace.h"

namespace cocos2d {

namespace {

// A font with the stand-ins that one text needs.
class FontChain {
public:
    struct Letter {
        FontFreeType *font = nullptr; // null: it is not drawn
        int advance = 0;
    };

    FontChain(const std::shared_ptr<FontFace> &face, int size) : _face(face), _size(size) {}

    FontFreeType &getMain() { return getFont(_face); }

    const Letter &getLetter(char16_t code) {
        const auto [entry, isNew] = _letters.try_emplace(code);
        if (!isNew || code < ' ') return entry->second;
        if (const auto face = _face->hasCharacter(code) ? _face : FontFace::findWithCharacter(code))
            entry->second = {&getFont(face), getFont(face).measureGlyph(code).advance};
        return entry->second;
    }

private:
    FontFreeType &getFont(const std::shared_ptr<FontFace> &face) {
        RefPtr<FontFreeType> &font = _fonts[face.get()];
        if (!font) font = makeRef<FontFreeType>(face, "", _size);
        return *font;
    }

    const std::shared_ptr<FontFace> _face;
    const int _size;
    std::map<FontFace *, RefPtr<FontFreeType>> _fonts;
    std::unordered_map<char16_t, Letter> _letters;
};

// A text with its pens set.
struct SetText {
    FontChain fonts;
    std::vector<TextCell> cells;
    Size size;
};

std::optional<SetText> setText(std::string_view text, const FontDefinition &definition) {
    std::u16string codes;
    if (!StringUtils::UTF8ToUTF16(text, codes) || codes.empty()) return {};
    const auto face = FontFace::openOrSubstitute(definition.fontName);
    if (!face) return {};
    SetText set{{face, definition.fontSize}};
    FontFreeType &main = set.fonts.getMain();
    for (char16_t before = 0; const char16_t code : codes)
        set.cells.push_back({code, float(set.fonts.getLetter(code).advance),
                             float(main.getKerning(std::exchange(before, code), code))});
    set.size = layOutText(set.cells, {float(main.getFontMaxHeight()), definition.dimensions, definition.maxLineWidth,
                                      definition.alignment, definition.vertAlignment});
    return set;
}

} // namespace

std::vector<LetterPlace> Device::measureText(std::string_view text, const FontDefinition &definition) {
    std::optional<SetText> set = setText(text, definition);
    if (!set) return {};
    const auto lineHeight = float(set->fonts.getMain().getFontMaxHeight());
    std::vector<LetterPlace> places;
    for (const TextCell &cell : set->cells) {
        const Rect area(cell.pen.x, set->size.height - cell.pen.y - lineHeight, cell.advance, lineHeight);
        places.push_back({area, isBlank(cell.code) || cell.code < ' ' ? std::nullopt : std::optional(area.getMaxX())});
    }
    return places;
}

TextPicture Device::getTextureDataForText(std::string_view text, const FontDefinition &definition) {
    std::optional<SetText> set = setText(text, definition);
    if (!set) return {};
    auto &[fonts, cells, size] = *set;
    FontFreeType &main = fonts.getMain();

    // White where it is clear, too, or filtering would darken the letters' edges.
    TextPicture picture =
        TextPicture::create(truncateLength(size.width), truncateLength(size.height), {255, 255, 255, 0});
    const int largestSide = Configuration::getInstance()->getMaxTextureSize();
    for (const TextCell &cell : cells) {
        if (!(cell.pen.y < float(picture.height))) break;
        FontFreeType *font = fonts.getLetter(cell.code).font;
        if (!font) continue;
        const GlyphBitmap glyph = font->getGlyphBitmap(cell.code, largestSide);
        picture.drawGlyph(glyph, truncateLength(cell.pen.x) + glyph.left,
                          truncateLength(cell.pen.y) + main.getFontAscender() - glyph.top,
                          [](Color4B &pixel, uint8_t coverage) { pixel.a = std::max(pixel.a, coverage); });
    }
    return picture;
}

} // namespace cocos2d
