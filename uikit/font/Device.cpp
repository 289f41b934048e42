#include "uikit/font/Device.h"

#include "uikit/base/Configuration.h"
#include "uikit/base/StringUtils.h"
#include "uikit/font/FontFreeType.h"

namespace cocos2d {

namespace {

// A text with its pens set.
struct SetText {
    RefPtr<FontFreeType> font;
    std::vector<FontFreeType *> drawnBy; // for each cell; null when it is not drawn
    std::vector<TextCell> cells;
    Size size;
};

std::optional<SetText> setText(std::string_view text, const FontDefinition &definition) {
    std::u16string codes;
    if (!StringUtils::UTF8ToUTF16(text, codes) || codes.empty()) return {};
    SetText set{FontFreeType::getOrSubstitute(definition.fontName, definition.fontSize)};
    if (!set.font) return {};
    FontFreeType &font = *set.font;
    set.drawnBy.reserve(codes.size());
    set.cells.reserve(codes.size());
    for (char16_t before = 0; const char16_t code : codes) {
        const char16_t shown = getShownCode(code);
        FontFreeType *drawnBy =
            set.drawnBy.emplace_back(code < ' ' && code != '\t' ? nullptr : font.findFontFor(shown));
        set.cells.push_back(
            {code, float(drawnBy ? drawnBy->measureGlyph(shown).advance : 0), float(font.getKerning(before, shown))});
        if (code != kSoftHyphen) before = code;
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
        const Rect area(cell.pen.x, set->size.height - cell.pen.y - lineHeight, cell.isHidden ? 0 : cell.advance,
                        lineHeight);
        const bool hasInk = !isBlank(cell.code) && cell.code >= ' ' && !cell.isHidden;
        places.push_back({area, hasInk ? std::optional(area.getMaxX()) : std::nullopt});
    }
    return places;
}

TextPicture Device::getTextureDataForText(std::string_view text, const FontDefinition &definition) {
    std::optional<SetText> set = setText(text, definition);
    if (!set) return {};
    const auto &[main, drawnBy, cells, size] = *set;

    // White where it is clear, too, or filtering would darken the letters' edges.
    TextPicture picture =
        TextPicture::create(truncateLength(size.width), truncateLength(size.height), {255, 255, 255, 0});
    const int largestSide = Configuration::getInstance()->getMaxTextureSize();
    for (size_t i = 0; i < cells.size(); ++i) {
        const TextCell &cell = cells[i];
        if (!(cell.pen.y < float(picture.height))) break;
        if (!drawnBy[i] || cell.isHidden) continue;
        const GlyphBitmap glyph = drawnBy[i]->getGlyphBitmap(getShownCode(cell.code), largestSide);
        picture.drawGlyph(glyph, truncateLength(cell.pen.x) + glyph.left,
                          truncateLength(cell.pen.y) + main->getFontAscender() - glyph.top,
                          [](Color4B &pixel, uint8_t coverage) { pixel.a = std::max(pixel.a, coverage); });
    }
    return picture;
}

} // namespace cocos2d
