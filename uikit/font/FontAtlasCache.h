#pragma once

#include "uikit/base/RefPtr.h"
#include "uikit/font/FontDefinition.h"

namespace cocos2d {

class FontAtlas;
class Texture2D;

// Lets all who use one font share its atlas. It holds none: an atlas goes with its last user. Main thread only.
class FontAtlasCache {
public:
    // The size in points at which a distance-field font is rendered, whatever it is shown at.
    static constexpr int kDistanceFieldFontSize = 50;

    // All are null, with a line in the log, for a font that is missing or broken.
    static RefPtr<FontAtlas> getFontAtlasTTF(const TTFConfig &config, bool glows = false);
    static RefPtr<FontAtlas> getFontAtlasFNT(const std::string &fontFileName);
    static RefPtr<FontAtlas> getFontAtlasCharMap(Texture2D *texture, int itemWidth, int itemHeight, int startCharMap);

    static void trimLetterCaches(float ratio);
    // Evicts all letters that no text shows, and closes the font files that nobody uses.
    static void purgeCachedData();

private:
    friend class FontAtlas;

    static void forget(const FontAtlas &atlas);
};

} // namespace cocos2d
