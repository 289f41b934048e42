#pragma once

#include "uikit/base/Ref.h"
#include "uikit/base/RefPtr.h"

#include <string_view>

namespace cocos2d {

// In texels.
struct BinRect {
    int x = 0, y = 0, w = 0, h = 0;
    bool operator==(const BinRect &) const = default;
};

// Keeps the free space of one texture, and finds places in it.
class BinPackAlgorithm_Base : public Ref {
public:
    using Factory = RefPtr<BinPackAlgorithm_Base> (*)();

    // Null for any name but these:
    //
    //   Lines          shelves that only grow; nothing is given back
    //   LinesDynamic   a line for each height, which goes with its last item
    //   Lines_Generic  the same, but an item may join any line that is tall enough
    //   MaxRects       free rectangles, cut in two by each item and never joined again
    static Factory findFactory(std::string_view name);

    // All is free again. The spacing is kept free after each item; sizes are rounded up to the alignments.
    virtual bool init(int width, int height, int spacing, int alignX, int alignY) = 0;
    // `out`, which may be null, is the space that was reserved. False changes nothing.
    virtual bool insert(int width, int height, BinRect *out) = 0;
    // Takes what `insert` answered. False: this packer gives nothing back.
    virtual bool remove(const BinRect &rect) = 0;
};

} // namespace cocos2d
