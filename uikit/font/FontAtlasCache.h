#pragma once

#include "uikit/base/RefPtr.h"
#include "uikit/font/FontDefinition.h"

namespace cocos2d {

class FontAtlas;
class Texture2D;

// Shares one atlas between all users of a font. Holds no references: an atlas is destroyed with its last user. Main
// thread only.
class FontAtlasCache {
public:
    // Distance-field fonts are always rendered at this size in points, and are scaled when they are drawn.
    static constexpr int kDistanceFieldFontSize = 50;

    // These log an error and return null if the font is missing or broken.
    static RefPtr<FontAtlas> getFontAtlasTTF(const TTFConfig &config, bool glows = false);
    static RefPtr<FontAtlas> getFontAtlasFNT(const std::string &fontFileName);
    static RefPtr<FontAtlas> getFontAtlasCharMap(Texture2D *texture, int itemWidth, int itemHeight, int startCharMap);

    static void trimLetterCaches(float ratio);
    // Evicts all letters that no text shows, and closes unused font files.
    static void purgeCachedData();

private:
    friend class FontAtlas;

    static void remove(const FontAtlas &atlas);
};

} // namespace cocos2d
