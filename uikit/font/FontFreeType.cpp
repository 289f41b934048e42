#include "uikit/font/FontFreeType.h"

#include "uikit/base/Log.h"
#include "uikit/font/FontAtlas.h"
#include "uikit/font/FontFace.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_MODULE_H
#include FT_SIZES_H
#include FT_STROKER_H

namespace cocos2d {

namespace {

constexpr int kMaxSize = 16384;
constexpr size_t kMaxKernings = 1 << 16;    // cached pairs; then the cache is cleared
constexpr size_t kMaxLetterBytes = 1 << 18; // cached pixels; then the cache is cleared
constexpr size_t kMaxFonts = 64;            // then unused fonts are released

// Never destroyed, because an atlas may exist until the process ends.
auto &getFonts() {
    static auto &fonts = *new std::map<std::tuple<FontFace *, int, FontStyle>, RefPtr<FontFreeType>>;
    return fonts;
}

void dropUnusedFonts() {
    while (std::erase_if(getFonts(), [](const auto &entry) { return entry.second->getReferenceCount() == 1; }) > 0)
        ; // again for fonts that were only used by the released ones
}

int toPixels(FT_Pos sixtyFourths) { return int((sixtyFourths + 32) >> 6); }

void takePlace(GlyphBitmap &glyph, const FT_Bitmap &bitmap, int left, int top) {
    glyph.left = left;
    glyph.top = top;
    glyph.width = int(bitmap.width);
    glyph.height = int(bitmap.rows);
}

using OwnedGlyph = std::unique_ptr<FT_GlyphRec, decltype(&FT_Done_Glyph)>;

// Renders the loaded glyph, grown by `width` pixels on all sides. Null if FreeType fails.
OwnedGlyph renderBorder(FT_GlyphSlot slot, int width) {
    FT_Glyph glyph = nullptr;
    FT_Stroker stroker = nullptr;
    FT_Error error = FT_Get_Glyph(slot, &glyph);
    if (!error) error = FT_Stroker_New(slot->library, &stroker);
    if (!error) {
        FT_Stroker_Set(stroker, width * 64, FT_STROKER_LINECAP_ROUND, FT_STROKER_LINEJOIN_ROUND, 0);
        error = FT_Glyph_StrokeBorder(&glyph, stroker, false, true);
        FT_Stroker_Done(stroker);
    }
    if (!error) error = FT_Glyph_To_Bitmap(&glyph, FT_RENDER_MODE_NORMAL, nullptr, true);
    OwnedGlyph owned(glyph, FT_Done_Glyph);
    if (error) owned.reset();
    return owned;
}

} // namespace

RefPtr<FontFreeType> FontFreeType::get(const std::string &fontName, int fontSize, const FontStyle &style) {
    const auto face = FontFace::open(fontName);
    return face ? share(face, fontName, fontSize, style) : nullptr;
}

RefPtr<FontFreeType> FontFreeType::getOrSubstitute(const std::string &fontName, int fontSize) {
    const auto face = FontFace::openOrSubstitute(fontName);
    return face ? share(face, fontName, fontSize, {}) : nullptr;
}

RefPtr<FontFreeType> FontFreeType::share(const std::shared_ptr<FontFace> &face, const std::string &fontName,
                                         int fontSize, const FontStyle &style) {
    if (getFonts().size() >= kMaxFonts) dropUnusedFonts();
    RefPtr<FontFreeType> &font = getFonts()[{face.get(), fontSize, style}];
    if (!font) font = makeRef<FontFreeType>(face, fontName, fontSize, style);
    return font;
}

void FontFreeType::purgeCachedData() { dropUnusedFonts(); }

FontFreeType::FontFreeType(std::shared_ptr<FontFace> face, std::string fontName, int fontSize, const FontStyle &style)
    : _face(std::move(face)), _fontName(std::move(fontName)), _fontSize(fontSize), _style(style) {
    _style.outlineSize = std::clamp(style.outlineSize, 0, kMaxSize);
    if (fontSize < 1 || fontSize > kMaxSize || FT_New_Size(_face->get(), &_size) != 0) return;
    FT_Activate_Size(_size);
    if (FT_Set_Pixel_Sizes(_face->get(), 0, FT_UInt(fontSize)) != 0) {
        FT_Done_Size(std::exchange(_size, nullptr));
        return;
    }
    _lineHeight = toPixels(_size->metrics.height);
    // As in browsers, half of the font's line gap is above the text. The rest, and an odd pixel, is below it.
    // A negative gap does not move the text up, because lines of markup would overlap.
    const FT_Pos lineGap = std::max(0, _face->get()->height - _face->get()->ascender + _face->get()->descender);
    _ascender = toPixels(_size->metrics.ascender) + toPixels(FT_MulFix(lineGap, _size->metrics.y_scale)) / 2;
}

FontFreeType::~FontFreeType() {
    if (_size) FT_Done_Size(_size);
}

RefPtr<FontAtlas> FontFreeType::createFontAtlas() { return makeRef<FontAtlas>(*this); }

int FontFreeType::getKerning(char16_t first, char16_t second) {
    const FT_Face face = _face->get();
    if (!_size) return 0;
    if (_kernings.size() >= kMaxKernings) _kernings.clear();
    const auto [entry, isNew] = _kernings.try_emplace(makePairKey(first, second));
    if (isNew) {
        FT_Activate_Size(_size);
        FT_Vector kerning{};
        if (FT_HAS_KERNING(face))
            FT_Get_Kerning(face, _face->getGlyph(first), _face->getGlyph(second), FT_KERNING_DEFAULT, &kerning);
        else
            kerning.x = FT_MulFix(_face->getKerning(first, second), _size->metrics.x_scale);
        entry->second = toPixels(kerning.x);
    }
    return entry->second;
}

// In pixels, within the limits of FreeType's distance fields.
int FontFreeType::getGlowReach() const { return _style.glows ? std::clamp(_fontSize / 4, 4, 32) : 0; }

FontFreeType *FontFreeType::findFontFor(char16_t code) {
    if (code < ' ' || _face->hasCharacter(code)) return this;
    const auto face = FontFace::findWithCharacter(code);
    if (!face) return nullptr;
    RefPtr<FontFreeType> &font = _fallbacks[face.get()];
    if (!font) font = share(face, _fontName, _fontSize, _style);
    return font;
}

GlyphBitmap FontFreeType::getGlyphBitmap(char16_t code, int largestSide) {
    if (_letterBytes > kMaxLetterBytes) _letters.clear(), _letterBytes = 0;
    const auto [entry, isNew] = _letters.try_emplace(code);
    Letter &letter = entry->second;
    const auto fits = [&] {
        return std::max(letter.measured.width, letter.measured.height) + 2 * (_style.outlineSize + getGlowReach()) <=
               largestSide;
    };
    if (isNew || (!letter.drawn && fits())) {
        if (!loadGlyph(code, letter.measured))
            letter.drawn = letter.measured;
        else if (fits())
            draw(letter);
    }
    return letter.drawn && fits() ? *letter.drawn : letter.measured;
}

void FontFreeType::logTooLarge(int pageSize) const {
    if (_fontSize < 1) return;
    logOnce(kLogError,
            "cocos2d: letters of \"%s\" at a size of %d do not fit into textures of %d x %d pixels. Those with "
            "distanceFieldEnabled fit at any size",
            _fontName.c_str(), _fontSize, pageSize, pageSize);
}

bool FontFreeType::loadGlyph(char16_t code, GlyphBitmap &glyph) {
    const FT_Face face = _face->get();
    const bool isTab = code == '\t'; // fonts have no glyph for it
    const FT_UInt index = _size ? _face->getGlyph(isTab ? u' ' : code) : 0;
    if (index == 0) return false;
    FT_Activate_Size(_size);
    // Hinting adapts a letter to one size, and so spoils letters that are scaled. Light hinting is the only kind that
    // keeps the font's weight.
    const int32_t hinting = _style.distanceField ? FT_LOAD_NO_HINTING : FT_LOAD_TARGET_LIGHT;
    if (FT_Load_Glyph(face, index, FT_LOAD_NO_BITMAP | hinting) != 0) return false;

    const FT_GlyphSlot slot = face->glyph; // loading has measured its bitmap
    glyph.advance = toPixels(slot->advance.x) * (isTab ? 4 : 1);
    if (slot->outline.n_points == 0) return false;
    takePlace(glyph, slot->bitmap, slot->bitmap_left, slot->bitmap_top);
    return true;
}

void FontFreeType::draw(Letter &letter) {
    GlyphBitmap &glyph = letter.drawn.emplace(letter.measured);
    _style.outlineSize ? renderOutlined(glyph) : renderPlain(glyph);
    if (!glyph.pixels) return;
    const size_t size = size_t(glyph.width) * size_t(glyph.height) * (_style.outlineSize ? 2 : 1);
    letter.pixels.assign(glyph.pixels, glyph.pixels + size);
    glyph.pixels = letter.pixels.data();
    _letterBytes += size;
}

void FontFreeType::renderPlain(GlyphBitmap &glyph) {
    const FT_GlyphSlot slot = _face->get()->glyph;
    if (FT_Render_Glyph(slot, FT_RENDER_MODE_NORMAL) != 0) return;
    // The distance field is made from the bitmap, not from the outline, so that overlapping contours work.
    if (const FT_Int spread = getGlowReach()) {
        FT_Property_Set(slot->library, "bsdf", "spread", &spread);
        if (FT_Render_Glyph(slot, FT_RENDER_MODE_SDF) != 0) return;
    }
    takePlace(glyph, slot->bitmap, slot->bitmap_left, slot->bitmap_top);
    if (slot->bitmap.pitch == glyph.width) glyph.pixels = slot->bitmap.buffer;
}

void FontFreeType::renderOutlined(GlyphBitmap &glyph) {
    const OwnedGlyph owned = renderBorder(_face->get()->glyph, _style.outlineSize);
    if (!owned) return;
    const auto &stroked = *reinterpret_cast<FT_BitmapGlyph>(owned.get());
    GlyphBitmap border{.pixels = stroked.bitmap.buffer}, letter;
    takePlace(border, stroked.bitmap, stroked.left, stroked.top);
    renderPlain(letter);
    if (!letter.pixels || !border.pixels) return;

    // A contour with the wrong direction shrinks instead of growing, so neither bitmap has to contain the other.
    glyph.left = std::min(border.left, letter.left);
    glyph.top = std::max(border.top, letter.top);
    glyph.width = std::max(border.left + border.width, letter.left + letter.width) - glyph.left;
    glyph.height = glyph.top - std::min(border.top - border.height, letter.top - letter.height);
    _outlined.assign(size_t(glyph.width) * size_t(glyph.height) * 2, 0);
    auto paint = [&](const GlyphBitmap &part, size_t channel) {
        const uint8_t *from = part.pixels;
        for (int row = 0; row < part.height; ++row) {
            size_t texel = size_t(glyph.top - part.top + row) * size_t(glyph.width) + size_t(part.left - glyph.left);
            for (int column = 0; column < part.width; ++column) _outlined[2 * texel++ + channel] = *from++;
        }
    };
    paint(border, 0);
    paint(letter, 1);
    glyph.pixels = _outlined.data();
}

} // namespace cocos2d
