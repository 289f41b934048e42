#pragma once

#include <string>
#include <vector>

namespace cocos2d {

// Where pictures are packed into shared textures. The formats are numbers of Texture2D::PixelFormat.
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

// What the game's configuration says to the kit.
struct KitSettings {
    int sharedTextureSize = 1024;    // pixels a side of a page of glyphs
    int ttfFontCacheHotFrames = 200; // until an unused page's copy goes cold; 0 or less: pages have no copy
    float ttfLetterCacheRatio = 0.2f;
    bool labelUndoPrepare = true; // labels give back the letters of their last text

    bool mergeEnabled = false;
    bool mergeVerboseLog = false;
    std::vector<MergeGroupConfig> mergeGroups;
};

// The bridge fills it whenever it starts the kit. Main thread only.
inline KitSettings g_kitSettings;

} // namespace cocos2d
