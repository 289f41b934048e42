#pragma once

#include "uikit/base/RefPtr.h"
#include "uikit/pack/SpanAllocator.h"

#include <memory>
#include <optional>
#include <unordered_map>

namespace cocos2d {

class ColdCache;
class Texture2D;

// Position of a glyph, in texels from the top left of its page.
struct GlyphPlacement {
    int page, x, y, width, height;
    int rowClass; // height of its row

    bool operator==(const GlyphPlacement &) const = default;
};

// The square textures that all TrueType fonts of one texel format share. Glyphs are arranged in rows whose heights are
// multiples of 4. There is an empty column to the right of each glyph, and an empty row below it. Glyphs are written to
// a copy of the page, and the changed rows are uploaded once per frame. A page without a copy is written directly. Main
// thread only.
class GlyphPageSet {
public:
    // Created with one page when it is first needed. Two channels are for fonts with an outline.
    static std::shared_ptr<GlyphPageSet> get(bool twoChannel, bool antialias);
    static void flushAll();
    // From now on, each set is destroyed with its last user.
    static void releaseAll();

    GlyphPageSet(bool twoChannel, bool antialias);
    ~GlyphPageSet();

    // The rows of `bitmap` have no gaps. Adds a page if necessary. Returns nothing if the glyph is too large for a
    // page.
    std::optional<GlyphPlacement> placeGlyph(int lineHeight, const uint8_t *bitmap, int width, int height);
    // If the last page becomes empty, it is removed, unless it is the first.
    void releaseGlyph(const GlyphPlacement &glyph);
    bool canHold(int lineHeight, int width, int height) const;
    void flush();

    int getPageSize() const { return _pageSize; }
    int getPageCount() const;
    // Both return null if there is no such page.
    Texture2D *getTexture(int page) const;
    ColdCache *getPixelCopy(int page) const;

private:
    struct GlyphPage;
    struct GlyphRow {
        int page, y;
        SpanAllocator columns;
    };

    void addPage();
    GlyphRow openRow(int rowClass);
    void uploadWithMargin(Texture2D &texture, const uint8_t *bitmap, const GlyphPlacement &glyph) const;
    // Clears the glyph's area if `bitmap` is null.
    void writeGlyphPixels(const uint8_t *bitmap, const GlyphPlacement &glyph);

    const int _texelSize; // bytes
    const bool _antialias;
    const int _pageSize;
    std::vector<GlyphPage> _pages;
    std::unordered_map<int, std::vector<GlyphRow>> _rowClasses; // by height; each list in the order of creation
};

} // namespace cocos2d
