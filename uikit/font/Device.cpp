#include "uikit/font/Device.h"

#include "uikit/base/Configuration.h"
#include "uikit/base/StringUtils.h"
#include "uikit/font/FontFreeType.h"

namespace cocos2d {

namespace {

// A text after its layout.
struct SetText {
    RefPtr<FontFreeType> font;
    std::vector<FontFreeType *> drawnBy; // font of each cell; null if the cell is not drawn
    std::vector<GlyphBitmap> glyphs;     // glyph of each cell, without pixels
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
    set.glyphs.reserve(codes.size());
    set.cells.reserve(codes.size());
    for (char16_t before = 0; const char16_t code : codes) {
        const char16_t shown = getShownCode(code);
        FontFreeType *drawnBy =
            set.drawnBy.emplace_back(code < ' ' && code != '\t' ? nullptr : font.findFontFor(shown));
        const GlyphBitmap &glyph = set.glyphs.emplace_back(drawnBy ? drawnBy->measureGlyph(shown) : GlyphBitmap{});
        set.cells.push_back({code, float(glyph.advance), float(font.getKerning(before, shown))});
        if (code != kSoftHyphen) before = code;
    }
    set.size = layOutText(set.cells, {float(font.getFontMaxHeight()), definition.dimensions, definition.maxLineWidth,
                                      definition.alignment, definition.vertAlignment});
    for (TextCell &cell : set.cells) cell.pen = {std::floor(cell.pen.x), std::floor(cell.pen.y)};
    return set;
}

} // namespace

std::vector<LetterPosition> Device::measureText(std::string_view text, const FontDefinition &definition) {
    std::optional<SetText> set = setText(text, definition);
    if (!set) return {};
    const auto lineHeight = float(set->font->getFontMaxHeight());
    std::vector<LetterPosition> places;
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
    const auto &[main, drawnBy, glyphs, cells, size] = *set;

    const int boxHeight = truncateLength(size.height);
    const auto isInBox = [&](const TextCell &cell) {
        return cell.pen.y + float(main->getFontMaxHeight()) <= float(boxHeight);
    };
    const auto getTop = [&](size_t i) {
        return int64_t(truncateLength(cells[i].pen.y)) + main->getFontAscender() - glyphs[i].top;
    };
    int64_t top = 0, bottom = boxHeight;
    for (size_t i = 0; i < cells.size(); ++i) {
        top = std::min(top, getTop(i));
        if (isInBox(cells[i])) bottom = std::max(bottom, getTop(i) + glyphs[i].height);
    }

    // The clear pixels are white, too. Otherwise, filtering would darken the edges of the letters.
    TextPicture picture = TextPicture::create(truncateLength(size.width), bottom - top, {255, 255, 255, 0});
    picture.above = int(-top);
    picture.below = int(bottom - boxHeight);
    const int largestSide = Configuration::getInstance()->getMaxTextureSize();
    for (size_t i = 0; i < cells.size(); ++i) {
        const TextCell &cell = cells[i];
        if (!(cell.pen.y < float(boxHeight))) break;
        if (!drawnBy[i] || cell.isHidden) continue;
        GlyphBitmap glyph = drawnBy[i]->getGlyphBitmap(getShownCode(cell.code), largestSide);
        if (!isInBox(cell)) glyph.height = int(std::min<int64_t>(glyph.height, boxHeight - getTop(i)));
        picture.drawGlyph(glyph, truncateLength(cell.pen.x) + glyph.left, getTop(i) - top,
                          [](Color4B &pixel, uint8_t coverage) { pixel.a = std::max(pixel.a, coverage); });
    }
    return picture;
}

} // namespace cocos2d
