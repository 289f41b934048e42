/*
 * Packs glyph bitmaps into shared square textures in two steps: a page is cut into horizontal
 * rows, and a row into spans of columns. placeGlyph() looks for a row of the matching height
 * class, opens one if none has room, and writes the pixels. On a page with a pixel copy that only
 * marks texel rows as dirty, so nothing is visible until flush() uploads them; otherwise the
 * texture is updated at once. releaseGlyph() goes the opposite way and gives back the span, then
 * the row, then possibly the page. Placements refer to pages by index, so the order of the pages
 * must not change.
 */
#include "uikit/font/GlyphPageSet.h"

#include "engine/common/RoundUp.h"
#include "uikit/base/Configuration.h"
#include "uikit/base/KitSettings.h"
#include "uikit/font/ColdCache.h"
#include "uikit/texture/Texture2D.h"

#include <cstring>

namespace cocos2d {

// INT32_MAX and 0 form an empty range, so the first min and max in writeGlyphPixels() yield
// exactly the rows of that glyph.
struct GlyphPageSet::GlyphPage {
    RefPtr<Texture2D> texture;
    RefPtr<ColdCache> pixelCopy;
    SpanAllocator rows;
    int dirtyBegin = INT32_MAX, dirtyEnd = 0; // texel rows that have to be uploaded
};

namespace {

// With two bytes per texel, 16384 * 16384 * 2 is 536870912. Twice the side would give 2^31, which
// overflows.
constexpr int kMaxPageSize = 16384; // so that its size in bytes fits into an int

// `kept` holds a set while nobody uses it. `living` still finds a set that releaseAll() has let go
// but that has users, so get() does not create a second one beside it.
struct SharedSet {
    std::shared_ptr<GlyphPageSet> kept;
    std::weak_ptr<GlyphPageSet> living;
};

// Never destroyed, because textures must not be destroyed after the device.
std::array<SharedSet, 4> &getSets() {
    static auto &sets = *new std::array<SharedSet, 4>;
    return sets;
}

int choosePageSize() {
    const int device = Configuration::getInstance()->getMaxTextureSize();
    // A device limit of 0 or less counts as unknown, and then only kMaxPageSize applies.
    return std::clamp(g_kitSettings.sharedTextureSize, 1, device > 0 ? std::min(device, kMaxPageSize) : kMaxPageSize);
}

// Keeps an empty row below each glyph. Otherwise, filtering would show the tops of the glyphs in the next row.
int64_t getRowClass(int lineHeight, int height) {
    // For a line height of 20, a glyph 20 high needs 21 rows and gets the class 24. The sum is 64
    // bits wide so that a huge height cannot overflow.
    return kivo::common::RoundUp(std::max(int64_t(lineHeight), int64_t(height) + 1), 4);
}

} // namespace

// --- The shared sets

std::shared_ptr<GlyphPageSet> GlyphPageSet::get(bool twoChannel, bool antialias) {
    SharedSet &set = getSets()[2 * twoChannel + antialias];
    set.kept = set.living.lock();
    if (!set.kept) set.living = set.kept = std::make_shared<GlyphPageSet>(twoChannel, antialias);
    return set.kept;
}

void GlyphPageSet::flushAll() {
    // Goes through `living`, because sets that releaseAll() has let go may still have users who
    // need their uploads.
    for (const SharedSet &set : getSets())
        if (const auto living = set.living.lock()) living->flush();
}

void GlyphPageSet::releaseAll() {
    for (SharedSet &set : getSets()) set.kept.reset();
}

// --- Pages

GlyphPageSet::GlyphPageSet(bool twoChannel, bool antialias)
    : _texelSize(twoChannel ? 2 : 1), _antialias(antialias), _pageSize(choosePageSize()) {
    addPage();
}

GlyphPageSet::~GlyphPageSet() = default;

// The texture starts clear, because filtering reads texels around the glyphs that are never uploaded otherwise.
void GlyphPageSet::addPage() {
    GlyphPage &page = _pages.emplace_back();
    page.rows.init(uint32_t(_pageSize), 0, 1);
    const std::vector<uint8_t> clear(size_t(_pageSize * _pageSize * _texelSize));
    const auto format = _texelSize == 2 ? Texture2D::PixelFormat::AI88 : Texture2D::PixelFormat::A8;
    page.texture = makeRef<Texture2D>();
    page.texture->initWithData(clear.data(), clear.size(), format, _pageSize, _pageSize);
    _antialias ? page.texture->setAntiAliasTexParameters() : page.texture->setAliasTexParameters();

    if (g_kitSettings.ttfFontCacheHotFrames < 1) return;
    const RefPtr copy = makeRef<ColdCache>(int(clear.size()));
    // Without memory for the copy, the page stays usable: pixelCopy remains null, and glyphs go
    // directly to the texture.
    if (!copy->MakeHot()) return;
    // The copy has to match the clear texture, since flush() uploads whole rows, including texels
    // that no glyph has written.
    std::memset(copy->MakeHot(), 0, clear.size());
    page.pixelCopy = copy;
}

int GlyphPageSet::getPageCount() const { return int(_pages.size()); }

Texture2D *GlyphPageSet::getTexture(int page) const {
    // A negative index becomes a huge size_t, so one comparison rejects it as well.
    return size_t(page) < _pages.size() ? _pages[size_t(page)].texture.get() : nullptr;
}

ColdCache *GlyphPageSet::getPixelCopy(int page) const {
    return size_t(page) < _pages.size() ? _pages[size_t(page)].pixelCopy.get() : nullptr;
}

void GlyphPageSet::flush() {
    for (GlyphPage &page : _pages) {
        if (!page.pixelCopy) continue;
        // Takes the range and resets it in one step. Glyphs at rows 24 to 33 and 48 to 59 lead to
        // one upload of rows 24 to 59, with everything between them.
        const int begin = std::exchange(page.dirtyBegin, INT32_MAX), end = std::exchange(page.dirtyEnd, 0);
        if (begin < end)
            page.texture->updateWithData(page.pixelCopy->MakeHot() + begin * _pageSize * _texelSize, 0, begin,
                                         _pageSize, end - begin);
        page.pixelCopy->CheckCold(g_kitSettings.ttfFontCacheHotFrames);
    }
}

// --- Glyphs

bool GlyphPageSet::canHold(int lineHeight, int width, int height) const {
    // The width must be below the page size to leave the empty column; the empty row is already
    // part of the row class.
    return width > 0 && height > 0 && width < _pageSize && getRowClass(lineHeight, height) <= _pageSize;
}

// Takes the first page with room. The loop ends only because a new page can hold any class that
// canHold() accepts, so check that first.
GlyphPageSet::GlyphRow GlyphPageSet::openRow(int rowClass) {
    for (size_t page = 0;; ++page) {
        if (page == _pages.size()) addPage();
        const uint32_t y = _pages[page].rows.allocate(uint32_t(rowClass));
        if (y != SpanAllocator::kNone) return {int(page), int(y), SpanAllocator(uint32_t(_pageSize), 1, 1)};
    }
}

std::optional<GlyphPlacement> GlyphPageSet::placeGlyph(int lineHeight, const uint8_t *bitmap, int width, int height) {
    if (!canHold(lineHeight, width, height)) return {};
    const auto rowClass = int(getRowClass(lineHeight, height));
    std::vector<GlyphRow> &rows = _rowClasses[rowClass];
    // Only rows of exactly this class are searched, so a low glyph never takes up space in a
    // higher row.
    const auto found = std::ranges::find_if(rows, [&](GlyphRow &row) { return row.columns.canFit(uint32_t(width)); });
    GlyphRow &row = found != rows.end() ? *found : rows.emplace_back(openRow(rowClass));
    const GlyphPlacement glyph{row.page, int(row.columns.allocate(uint32_t(width))), row.y, width, height, rowClass};
    writeGlyphPixels(bitmap, glyph);
    return glyph;
}

void GlyphPageSet::releaseGlyph(const GlyphPlacement &glyph) {
    const auto ofClass = _rowClasses.find(glyph.rowClass);
    if (ofClass == _rowClasses.end()) return;
    std::vector<GlyphRow> &rows = ofClass->second;
    const auto row = std::ranges::find_if(rows, [&](GlyphRow &r) { return r.page == glyph.page && r.y == glyph.y; });
    if (row == rows.end()) return;

    row->columns.release(uint32_t(glyph.x));
    // Leaves clear texels for the next glyph here, which may be smaller. On a page without a copy
    // this does nothing, and uploadWithMargin() clears them later.
    writeGlyphPixels(nullptr, glyph);
    if (!row->columns.isUnused()) return;

    // The row's height returns to the page and can then serve another class. `rows` is invalid
    // once its class is erased.
    rows.erase(row);
    if (rows.empty()) _rowClasses.erase(ofClass);
    _pages[size_t(glyph.page)].rows.release(uint32_t(glyph.y));
    // Only the last page may go, because removing another would shift the indices stored in rows
    // and placements.
    if (glyph.page > 0 && glyph.page == getPageCount() - 1 && _pages.back().rows.isUnused()) _pages.pop_back();
}

// A page without a copy still contains old texels, which filtering would show at the glyph's edges. So this also clears
// the texels around the glyph. They belong to no other glyph.
void GlyphPageSet::uploadWithMargin(Texture2D &texture, const uint8_t *bitmap, const GlyphPlacement &glyph) const {
    // The margin stops at the page's edges. A glyph 10 wide at x = 20 gives left = 19 and width =
    // 12, but at x = 0 it gives 0 and 11.
    const int left = std::max(glyph.x - 1, 0), top = std::max(glyph.y - 1, 0);
    const int width = std::min(glyph.x + glyph.width + 1, _pageSize) - left;
    const int height = std::min(glyph.y + glyph.height + 1, _pageSize) - top;
    std::vector<uint8_t> texels(size_t(width * height * _texelSize));
    const int length = glyph.width * _texelSize;
    for (int row = 0; row < glyph.height; ++row)
        std::copy_n(bitmap + row * length, length,
                    &texels[size_t(((glyph.y - top + row) * width + glyph.x - left) * _texelSize)]);
    texture.updateWithData(texels.data(), left, top, width, height);
}

void GlyphPageSet::writeGlyphPixels(const uint8_t *bitmap, const GlyphPlacement &glyph) {
    GlyphPage &page = _pages[size_t(glyph.page)];
    if (!page.pixelCopy) return bitmap ? uploadWithMargin(*page.texture, bitmap, glyph) : void();
    page.dirtyBegin = std::min(page.dirtyBegin, glyph.y);
    page.dirtyEnd = std::max(page.dirtyEnd, glyph.y + glyph.height);
    const auto length = size_t(glyph.width * _texelSize), pitch = size_t(_pageSize * _texelSize);
    uint8_t *const corner = page.pixelCopy->MakeHot() + size_t(glyph.y) * pitch + size_t(glyph.x * _texelSize);
    for (size_t row = 0; row < size_t(glyph.height); ++row)
        bitmap ? std::memcpy(corner + row * pitch, bitmap + row * length, length)
               : std::memset(corner + row * pitch, 0, length);
}

} // namespace cocos2d
