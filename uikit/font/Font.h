#pragma once

#include "uikit/base/Ref.h"
#include "uikit/base/RefPtr.h"

namespace cocos2d {

class FontAtlas;

// A source of letters. Its lengths are in pixels. Main thread only.
class Font : public Ref {
public:
    // A new one, which holds the font.
    virtual RefPtr<FontAtlas> createFontAtlas() = 0;
    // From one baseline to the next.
    virtual int getFontMaxHeight() const = 0;
    // What is added to the advance of the first letter when the second follows. Hot.
    virtual int getKerning(char16_t /*first*/, char16_t /*second*/) { return 0; }

protected:
    static uint32_t makePairKey(char16_t first, char16_t second) { return uint32_t(first) << 16 | second; }
};

} // namespace cocos2d
