#pragma once

#include "uikit/pack/PackingTexture.h"

#include <string>

namespace cocos2d {

// Shared textures of one size and format, and the positions of pictures in them. The first picture sets the format for
// good: its compressed format, or else 32 bits with alpha.
//
// Compressed textures have a copy in memory, so only the last few stay open. The others are retired: they accept no
// more pictures, and are released with their last one.
class MergedSpriteFrame_PackingGroup {
public:
    struct Place {
        Texture2D *texture; // owned by the group
        BinRect bin;        // the reserved space
        BinRect content;    // the picture, without its border
    };

    // `textureSize` is limited to the device's maximum.
    MergedSpriteFrame_PackingGroup(std::string name, BinPackAlgorithm_Base::Factory packerFactory, int textureSize,
                                   int packingTextureLimit);

    const std::string &getName() const { return _name; }
    // Number of textures retired since the group was created.
    int getRetiredCount() const { return _retiredCount; }

    // Empty if the image is empty, too large or has another format.
    std::optional<Place> addSpriteFrame(const std::string &fullPath, const Image &image);
    // Returns false if the space stays reserved. The picture can then be used again.
    bool removeSpriteFrame(const std::string &fullPath, const Place &place);
    void flush();
    // Releases all textures.
    void reset() { _sheets.clear(); }

private:
    struct Sheet {
        RefPtr<Texture2D> texture;
        RefPtr<BinPackAlgorithm_Base> packer; // null after retirement, like `packing`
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
