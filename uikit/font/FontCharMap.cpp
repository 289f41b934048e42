#include "uikit/font/FontCharMap.h"

#include "uikit/base/Log.h"
#include "uikit/font/FontAtlas.h"

namespace cocos2d {

RefPtr<FontCharMap> FontCharMap::create(Texture2D *texture, int itemWidth, int itemHeight, int startCharMap) {
    if (texture && itemWidth > 0 && itemWidth <= texture->getPixelsWide() && itemHeight > 0 &&
        itemHeight <= texture->getPixelsHigh())
        return makeRef<FontCharMap>(*texture, itemWidth, itemHeight, startCharMap);
    logWithLevel(kLogError, "cocos2d: the font has no picture with cells of %d x %d pixels", itemWidth, itemHeight);
    return nullptr;
}

RefPtr<FontAtlas> FontCharMap::createFontAtlas() {
    const RefPtr atlas = makeRef<FontAtlas>(*this);
    const int slot = atlas->addTexture(*_texture);
    const Size cell = Size{float(_itemWidth), float(_itemHeight)} / atlas->getScaleFactor();
    const int64_t columns = _texture->getPixelsWide() / _itemWidth, rows = _texture->getPixelsHigh() / _itemHeight;
    const int64_t end = std::min<int64_t>(_mapStartChar + columns * rows, 0x10000);
    for (int64_t code = std::max(_mapStartChar, 0); code < end; ++code) {
        const int64_t item = code - _mapStartChar;
        atlas->addLetterDefinition({.letteCharUTF16 = char16_t(code),
                                    .U = float(item % columns) * cell.width,
                                    .V = float(item / columns) * cell.height,
                                    .width = cell.width,
                                    .height = cell.height,
                                    .textureID = slot,
                                    .validDefinition = true,
                                    .xAdvance = _itemWidth});
    }
    return atlas;
}

} // namespace cocos2d
