#include "uikit/label/LetterLayout.h"

#include "uikit/font/FontAtlas.h"

#include <harfbuzz/hb.h>

namespace cocos2d {

using namespace RichDetail;

namespace {

// True for accents and vowel signs that are drawn above or below the letter before them.
bool isMark(char16_t code) {
    return hb_unicode_general_category(hb_unicode_funcs_get_default(), code) ==
           HB_UNICODE_GENERAL_CATEGORY_NON_SPACING_MARK;
}

} // namespace

void listLetters(const FontAtlas &atlas, std::u16string_view text, std::vector<LabelLetter> &letters) {
    const float scale = atlas.getScaleFactor();
    // The offset adds the letter's left margin instead of subtracting it. The line height includes the outline above
    // and below.
    const float outline = (atlas.getCommonLineHeight() - float(atlas.getFont()->getFontMaxHeight())) / 2;
    const Vec2 correction{float(-atlas.getLetterPadding()), outline};
    letters.clear();
    letters.reserve(text.size());
    for (const char16_t code : text) {
        FontLetterDefinition definition;
        atlas.getLetterDefinitionForChar(code, definition);
        const Size size{definition.width, definition.height};
        letters.push_back({.texture = size.isEmpty() ? nullptr : atlas.getTexture(definition.textureID),
                           .source = {Vec2{definition.U, definition.V} * scale, size * scale},
                           .size = size,
                           .offset = (Vec2{definition.offsetX, definition.offsetY} + correction) / scale,
                           .advance = float(definition.xAdvance) / scale,
                           .valid = definition.validDefinition});
    }
}

Size placeLetters(std::span<LabelLetter> letters, std::u16string_view text, const FontAtlas &atlas,
                  float additionalKerning, const TextBox &box) {
    Font &font = *atlas.getFont();
    std::vector<TextCell> cells(text.size());
    for (size_t i = 0, before = 0; i < text.size(); ++i) {
        if (text[i] == '\n') letters[i] = {}; // even if the font has a glyph for it
        cells[i] = {text[i], letters[i].advance};
        if (i > 0 && letters[i].valid)
            cells[i].kerning = float(font.getKerning(text[before], getShownCode(text[i]))) / atlas.getScaleFactor() +
                               additionalKerning;
        if (text[i] != kSoftHyphen) before = i;
    }
    const Size size = layOutText(cells, box);
    for (size_t i = 0; i < text.size(); ++i) {
        if (cells[i].isHidden) letters[i] = {};
        const Vec2 corner = cells[i].pen + letters[i].offset;
        letters[i].position = {corner.x, size.height - corner.y};
        letters[i].pen = {cells[i].pen.x, size.height - cells[i].pen.y};
    }
    return size;
}

float snapToPixels(std::span<LabelLetter> letters, float pixels) {
    const float height = letters.empty() ? 0 : letters[0].position.y, rest = height - findPixel(height, pixels);
    for (LabelLetter &letter : letters)
        letter.position = {findPixel(letter.position.x, pixels), findPixel(letter.position.y - rest, pixels)};
    return rest;
}

Size placeLetters(std::span<LabelLetter> letters, std::span<Atom> atoms, const AtlasLines &lines) {
    Color3B color;
    for (size_t i = 0; Atom & atom : atoms) {
        if (atom.kind == AtomKind::Color) color = atom.color;
        if (atom.kind != AtomKind::Char) continue;
        LabelLetter &letter = letters[i++];
        letter.color = color;
        atom.isMissing = !letter.valid;
        atom.glyphOffset = letter.offset;
        const bool hasAdvance = letter.advance != 0 || isMark(atom.code);
        atom.size = {hasAdvance ? letter.advance : lines.lineHeight / 2, letter.size.height + letter.offset.y};
    }
    const Extent extent = layOutForAtlas(atoms, lines);
    for (size_t i = 0; const Atom &atom : atoms)
        if (atom.kind == AtomKind::Char) letters[i++].position = atom.position + Vec2{atom.glyphOffset.x, 0};
    return {float(extent.width), float(extent.height)};
}

} // namespace cocos2d
