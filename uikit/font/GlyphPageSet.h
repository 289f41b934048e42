#pragma once

#include "uikit/base/RefPtr.h"
#include "uikit/pack/SpanAllocator.h"

#include <memory>
#include <optional>
#include <unordered_map>

namespace cocos2d {

class ColdCache;
class Texture2D;

// Where a glyph lies, in texels from the top left of its page.
struct GlyphPlacement {
    int page, x, y, width, height;
    int rowClass; // the height of its row

    bool operator==(const GlyphPlacement &) const = default;
};

// The square textures that all TrueType fonts of one texel format share. Glyphs stand in rows whose heights are
// multiples of 4, each with a free column to its right and a free row below it. Their texels go into a copy of the
// page, whose changed rows are uploaded once a frame; a page without a copy is written directly. Main thread only.
class GlyphPageSet {
public:
    // Made with one page when it is first asked for. Two channels are for fonts with an outline.
    static std::shared_ptr<GlyphPageSet> get(bool twoChannel, bool antialias);
    static void flushAll();
    // From now on each set goes with its last user.
    static void releaseAll();

    GlyphPageSet(bool twoChannel, bool antialias);
    ~GlyphPageSet();

    // The bitmap's rows have no gaps. Adds a page when it must; nothing for a glyph that no page could hold.
    std::optional<GlyphPlacement> placeGlyph(int lineHeight, const uint8_t *bitmap, int width, int height);
    // The last page goes with its last glyph, unless it is the first.
    void releaseGlyph(const GlyphPlacement &glyph);
    bool canHold(int lineHeight, int width, int height) const;
    void flush();

    int getPageSize() const { return _pageSize; }
    int getPageCount() const;
    // Both are null for a page that is not there.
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
    // Null clears.
    void writeGlyphPixels(const uint8_t *bitmap, const GlyphPlacement &glyph);

    const int _texelSize; // bytes
    const bool _antialias;
    const int _pageSize;
    std::vector<GlyphPage> _pages;
    std::unordered_map<int, std::vector<GlyphRow>> _rowClasses; // each in the order of opening
};

} // namespace cocos2d
