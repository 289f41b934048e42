#include "uikit/font/Device.h"

#include "uikit/base/Configuration.h"
#include "uikit/base/StringUtils.h"
#include "uikit/font/FontFace.h"

namespace cocos2d {

namespace {

struct Letter {
    FontFreeType *font = nullptr; // null: it is not drawn
    int advance = 0;
};

// A text with its pens set.
struct SetText {
    RefPtr<FontFreeType> font;
    std::unordered_map<char16_t, Letter> letters;
    std::vector<TextCell> cells;
    Size size;
};

Letter findLetter(FontFreeType &font, char16_t code) {
    FontFreeType *drawn = code < ' ' ? nullptr : font.findFontFor(code);
    return {drawn, drawn ? drawn->measureGlyph(code).advance : 0};
}

std::optional<SetText> setText(std::string_view text, const FontDefinition &definition) {
    std::u16string codes;
    if (!StringUtils::UTF8ToUTF16(text, codes) || codes.empty()) return {};
    const auto face = FontFace::openOrSubstitute(definition.fontName);
    if (!face) return {};
    SetText set{makeRef<FontFreeType>(face, definition.fontName, definition.fontSize)};
    FontFreeType &font = *set.font;
    for (char16_t before = 0; const char16_t code : codes) {
        const auto [letter, isNew] = set.letters.try_emplace(code);
        if (isNew) letter->second = findLetter(font, code);
        set.cells.push_back(
            {code, float(letter->second.advance), float(font.getKerning(std::exchange(before, code), code))});
    }
    set.size = layOutText(set.cells, {float(font.getFontMaxHeight()), definition.dimensions, definition.maxLineWidth,
                                      definition.alignment, definition.vertAlignment});
    return set;
}

} // namespace

std::vector<LetterPlace> Device::measureText(std::string_view text, const FontDefinition &definition) {
    std::optional<SetText> set = setText(text, definition);
    if (!set) return {};
    const auto lineHeight = float(set->font->getFontMaxHeight());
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
    auto &[main, letters, cells, size] = *set;

    // White where it is clear, too, or filtering would darken the letters' edges.
    TextPicture picture =
        TextPicture::create(truncateLength(size.width), truncateLength(size.height), {255, 255, 255, 0});
    const int largestSide = Configuration::getInstance()->getMaxTextureSize();
    for (const TextCell &cell : cells) {
        if (!(cell.pen.y < float(picture.height))) break;
        FontFreeType *font = letters[cell.code].font;
        if (!font) continue;
        const GlyphBitmap glyph = font->getGlyphBitmap(cell.code, largestSide);
        picture.drawGlyph(glyph, truncateLength(cell.pen.x) + glyph.left,
                          truncateLength(cell.pen.y) + main->getFontAscender() - glyph.top,
                          [](Color4B &pixel, uint8_t coverage) { pixel.a = std::max(pixel.a, coverage); });
    }
    return picture;
}

} // namespace cocos2d
