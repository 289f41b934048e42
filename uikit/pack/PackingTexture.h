#pragma once

#include "uikit/pack/PackedPicture.h"
#include "uikit/texture/Texture2D.h"

#include <vector>

namespace cocos2d {

// A shared texture that still accepts pictures. Pixels are uploaded immediately. Devices accept compressed textures
// only as a whole, so compressed blocks are collected in a copy until flush().
class PackingTexture {
public:
    // Null if the device cannot create the texture.
    static std::unique_ptr<PackingTexture> create(const PackingFormat &format, int side, bool premultiplied);

    Texture2D *getTexture() const { return _texture; }
    // The picture must suit the format, and `bin` must begin at a block.
    void copyImage(const PackedPicture &picture, const BinRect &bin);
    void flush();

private:
    PackingTexture(const PackingFormat &format, const BlockGrid &grid) : _format(format), _grid(grid) {}

    void copyPixels(const PackedPicture &picture, const BinRect &bin);
    void copyCompressed(const PackedPicture &picture, const BinRect &bin);
    void clearBlocks(std::vector<uint8_t> &blocks, const BinRect &area) const;

    const PackingFormat _format;
    const BlockGrid _grid;
    const RefPtr<Texture2D> _texture = makeRef<Texture2D>();
    std::vector<uint8_t> _colorBlocks, _alphaBlocks;
    bool _dirty = false;
};

} // namespace cocos2d
