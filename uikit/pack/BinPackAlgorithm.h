#pragma once

#include "uikit/base/Ref.h"
#include "uikit/base/RefPtr.h"

#include <string_view>

namespace cocos2d {

// A rectangle in texels.
struct BinRect {
    int x = 0, y = 0, w = 0, h = 0;
    bool operator==(const BinRect &) const = default;
};

// Manages the free space of one texture.
class BinPackAlgorithm_Base : public Ref {
public:
    using Factory = RefPtr<BinPackAlgorithm_Base> (*)();

    // Returns null for any name except these:
    //
    //   Lines          shelves that only grow; space is never released
    //   LinesDynamic   lines for items of one height, released with their last item
    //   Lines_Generic  the same, but an item may join any line that is tall enough
    //   MaxRects       free rectangles that are cut in two by each item, and never joined again
    static Factory findFactory(std::string_view name);

    // Frees everything. `spacing` is kept free after each item. Sizes are rounded up to the alignments.
    virtual bool init(int width, int height, int spacing, int alignX, int alignY) = 0;
    // `out` receives the reserved space, and may be null. Returns false and changes nothing if there is no room.
    virtual bool insert(int width, int height, BinRect *out) = 0;
    // `rect` must come from insert(). Returns false if this algorithm never releases space.
    virtual bool remove(const BinRect &rect) = 0;
};

} // namespace cocos2d
