#pragma once

#include "uikit/pack/PackingTexture.h"

#include <string>

namespace cocos2d {

// Shared textures of one size and format, and the way pictures are placed in them. The first picture that it takes
// decides the format for good: its blocks, or else 32 bits with alpha.
//
// Textures of blocks have a copy in memory, so only the last few stay open. The others are retired: they take no more
// pictures, and go with their last one.
class MergedSpriteFrame_PackingGroup {
public:
    struct Place {
        Texture2D *texture; // the group holds it
        BinRect bin;        // what was reserved
        BinRect content;    // the picture, without its border
    };

    // The size is cut to the device's largest.
    MergedSpriteFrame_PackingGroup(std::string name, BinPackAlgorithm_Base::Factory packerFactory, int textureSize,
                                   int packingTextureLimit);

    const std::string &getName() const { return _name; }
    // How many it has retired since it was made.
    int getRetiredCount() const { return _retiredCount; }

    // None for an image that is empty, too large or of another format.
    std::optional<Place> addSpriteFrame(const std::string &fullPath, const Image &image);
    // False when the place stays taken: the picture may then be used again.
    bool removeSpriteFrame(const std::string &fullPath, const Place &place);
    void flush();
    // Lets go of all textures.
    void reset() { _sheets.clear(); }

private:
    struct Sheet {
        RefPtr<Texture2D> texture;
        RefPtr<BinPackAlgorithm_Base> packer; // both null when it is retired
        std::unique_ptr<PackingTexture> packing;
        int pictureCount = 0;
    };

    RefPtr<BinPackAlgorithm_Base> createPacker(const BlockGrid &blocks) const;
    Sheet *findRoom(const PackedPicture &picture, BinRect &bin);
    void retireOldest();

    const std::string _name;
    const BinPackAlgorithm_Base::Factory _packerFactory;
    const int _textureSize;
    const int _packingTextureLimit;
    int _retiredCount = 0;
    std::optional<PackingFormat> _format;
    std::vector<Sheet> _sheets; // the oldest first
};

} // namespace cocos2d
