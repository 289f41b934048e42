#include "uikit/font/FontAtlas.h"

#include "uikit/base/Director.h"
#include "uikit/font/FontAtlasCache.h"
#include "uikit/font/FontFreeType.h"
#include "uikit/texture/Texture2D.h"

namespace cocos2d {

namespace {

constexpr int kDistanceFieldPadding = 6;

} // namespace

FontAtlas::FontAtlas(Font &font)
    : _font(&font), _trueType(dynamic_cast<FontFreeType *>(&font)),
      _scaleFactor(Director::getInstance()->getContentScaleFactor()), _lineHeight(font.getFontMaxHeight()) {
    if (!_trueType) return;
    const bool hasOutline = _trueType->getOutlineSize() > 0;
    _lineHeight += 2 * _trueType->getOutlineSize();
    _letterPadding = _trueType->isDistanceFieldEnabled() ? kDistanceFieldPadding : 0;
    _texelSize = hasOutline ? 2 : 1;
    _pageSet = GlyphPageSet::get(hasOutline, true);
}

// Every text that shows a letter keeps the atlas alive, so the reference counts that are left do not matter now.
FontAtlas::~FontAtlas() {
    FontAtlasCache::remove(*this);
    for (auto &[code, letter] : _letters) evict(letter);
}

// --- Counting

bool FontAtlas::prepareLetterDefinitions(std::u16string_view text) {
    if (!_trueType) return false;
    for (const char16_t code : text) {
        const auto [entry, isNew] = _letters.try_emplace(code);
        LetterEntry &letter = entry->second;
        if (!isNew && !letter.managed) continue;
        if (!letter.resident) renderLetter(code, letter);
        if (++letter.refCount > 1) continue;
        letter.useCount += letter.useCount < INT32_MAX;
        _freeLetters.erase(code);
    }
    return true;
}

void FontAtlas::undoPrepareLetterDefinitions(std::u16string_view text) {
    for (const char16_t code : text) {
        const auto entry = _letters.find(code);
        if (entry != _letters.end() && entry->second.refCount > 0 && --entry->second.refCount == 0)
            _freeLetters.insert(code);
    }
}

void FontAtlas::trimLetterCache(float ratio) {
    if (!(ratio >= 0 && ratio < 1)) return;
    const auto limit = size_t(float(_letters.size()) * ratio);
    if (_freeLetters.size() <= limit) return;
    std::vector<std::pair<int, char16_t>> byUse;
    for (const char16_t code : _freeLetters) byUse.emplace_back(_letters[code].useCount, code);
    std::ranges::sort(byUse);
    for (const auto &[useCount, code] : std::span(byUse).first(byUse.size() - limit)) {
        evict(_letters[code]);
        _freeLetters.erase(code);
    }
}

void FontAtlas::purgeTexturesAtlas() {
    for (const char16_t code : std::exchange(_freeLetters, {})) evict(_letters[code]);
}

void FontAtlas::evict(LetterEntry &letter) {
    letter.resident = false;
    if (const auto placement = std::exchange(letter.placement, {})) _pageSet->releaseGlyph(*placement);
}

// --- Rendering

void FontAtlas::renderLetter(char16_t code, LetterEntry &letter) {
    const bool linesFit = _trueType->hasLetters() && _pageSet->canHold(_lineHeight, 1, 1);
    FontFreeType *font = _trueType->findFontFor(code);
    const GlyphBitmap glyph = font ? font->getGlyphBitmap(code, linesFit ? _pageSet->getPageSize() : 0) : GlyphBitmap();

    letter.managed = letter.resident = true;
    letter.placement = place(glyph);
    FontLetterDefinition &definition = letter.definition;
    definition = {.letteCharUTF16 = code, .validDefinition = glyph.advance != 0, .xAdvance = glyph.advance};
    if (!letter.placement) {
        if (!linesFit || glyph.width > 0) _trueType->logTooLarge(_pageSet->getPageSize());
        return;
    }

    const int half = _letterPadding / 2, ascender = _trueType->getFontAscender();
    definition.U = float(letter.placement->x) / _scaleFactor;
    definition.V = float(letter.placement->y) / _scaleFactor;
    definition.width = float(letter.placement->width) / _scaleFactor;
    definition.height = float(letter.placement->height) / _scaleFactor;
    definition.offsetX = float(glyph.left + half);
    definition.offsetY = float(ascender - glyph.top - half);
    definition.textureID = letter.placement->page;
    definition.validDefinition = true;
    definition.clipBottom = _lineHeight - ascender - (letter.placement->height - glyph.top + half);
}

// Places the glyph with its margins, so that a scaled letter shows nothing of its neighbors.
std::optional<GlyphPlacement> FontAtlas::place(const GlyphBitmap &glyph) {
    if (!glyph.pixels || glyph.width == 0) return {};
    if (!_letterPadding) return _pageSet->placeGlyph(_lineHeight, glyph.pixels, glyph.width, glyph.height);

    const int width = glyph.width + _letterPadding, height = glyph.height + _letterPadding;
    const size_t half = size_t(_letterPadding / 2), length = size_t(glyph.width) * _texelSize;
    std::vector<uint8_t> padded(size_t(width) * size_t(height) * _texelSize);
    for (size_t row = 0; row < size_t(glyph.height); ++row)
        std::copy_n(glyph.pixels + row * length, length, &padded[((row + half) * size_t(width) + half) * _texelSize]);
    return _pageSet->placeGlyph(_lineHeight, padded.data(), width, height);
}

// --- Letters and textures that a font brings along

int FontAtlas::addTexture(Texture2D &texture) {
    _textures.emplace_back(&texture);
    return int(_textures.size()) - 1;
}

void FontAtlas::addLetterDefinition(const FontLetterDefinition &definition) {
    LetterEntry &letter = _letters[definition.letteCharUTF16];
    evict(letter);
    _freeLetters.erase(definition.letteCharUTF16);
    letter = {.definition = definition, .refCount = -1};
}

void FontAtlas::setAliasTexParameters() {
    for (Texture2D *texture : _textures) texture->setAliasTexParameters();
}

void FontAtlas::setAntiAliasTexParameters() {
    for (Texture2D *texture : _textures) texture->setAntiAliasTexParameters();
}

// --- Reading

const FontAtlas::LetterEntry *FontAtlas::findLetter(char16_t code) const {
    const auto entry = _letters.find(code);
    return entry == _letters.end() ? nullptr : &entry->second;
}

bool FontAtlas::getLetterDefinitionForChar(char16_t code, FontLetterDefinition &definition) const {
    const LetterEntry *letter = findLetter(code);
    definition = letter ? letter->definition : FontLetterDefinition();
    return letter;
}

int FontAtlas::getTextureCount() const { return _pageSet ? _pageSet->getPageCount() : int(_textures.size()); }

Texture2D *FontAtlas::getTexture(int slot) const {
    if (_pageSet) return _pageSet->getTexture(slot);
    return size_t(slot) < _textures.size() ? _textures[size_t(slot)].get() : nullptr;
}

} // namespace cocos2d
