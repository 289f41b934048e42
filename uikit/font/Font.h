#pragma once

#include "uikit/base/Ref.h"
#include "uikit/base/RefPtr.h"

namespace cocos2d {

class FontAtlas;

// Base class of fonts. Lengths are in pixels. Main thread only.
class Font : public Ref {
public:
    // Creates a new atlas, which holds a reference to this font.
    virtual RefPtr<FontAtlas> createFontAtlas() = 0;
    // Distance from one baseline to the next.
    virtual int getFontMaxHeight() const = 0;
    // Added to the advance of `first` if `second` follows it. Hot path.
    virtual int getKerning(char16_t /*first*/, char16_t /*second*/) { return 0; }

protected:
    static uint32_t makePairKey(char16_t first, char16_t second) { return uint32_t(first) << 16 | second; }
};

} // namespace cocos2d
