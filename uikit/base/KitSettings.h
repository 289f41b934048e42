#pragma once

#include <string>
#include <vector>

namespace cocos2d {

// A group of pictures that are packed into shared textures. The formats are values of Texture2D::PixelFormat.
struct MergeGroupConfig {
    std::string name = "Unnamed Group";
    std::string pattern = ".*icon.*";
    std::string algorithm = "Lines";
    int textureSize = 1024;
    int packingTextureLimit = 1;
    int pixelFormat = 2;
    int alphaPixelFormat = -1; // none

    bool operator==(const MergeGroupConfig &) const = default;
};

// Settings of the UI from the game's configuration.
struct KitSettings {
    int sharedTextureSize = 1024;    // width and height of a glyph page, in pixels
    int ttfFontCacheHotFrames = 200; // frames until the copy of an unused glyph page goes cold; 0 or less: no copies
    float ttfLetterCacheRatio = 0.2f;
    bool labelUndoPrepare = true; // labels release the letters of their previous text

    bool mergeEnabled = false;
    bool mergeVerboseLog = false;
    std::vector<MergeGroupConfig> mergeGroups;
};

// The bridge fills this in whenever it starts the UI. Main thread only.
inline KitSettings g_kitSettings;

} // namespace cocos2d
