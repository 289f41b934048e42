#include "uikit/font/FontCharMap.h"

#include "uikit/base/Log.h"
#include "uikit/font/FontAtlas.h"

namespace cocos2d {

RefPtr<FontCharMap> FontCharMap::create(Texture2D *texture, int itemWidth, int itemHeight, int startCharMap) {
    const Size picture = texture ? texture->getPictureRect().size : Size::ZERO;
    if (itemWidth > 0 && itemWidth <= int(picture.width) && itemHeight > 0 && itemHeight <= int(picture.height))
        return makeRef<FontCharMap>(*texture, itemWidth, itemHeight, startCharMap);
    logWithLevel(kLogError, "cocos2d: the font needs an image with cells of %d x %d pixels", itemWidth, itemHeight);
    return nullptr;
}

RefPtr<FontAtlas> FontCharMap::createFontAtlas() {
    const RefPtr atlas = makeRef<FontAtlas>(*this);
    const int slot = atlas->addTexture(*_texture);
    const Size cell = Size{float(_itemWidth), float(_itemHeight)} / atlas->getScaleFactor();
    const Rect picture = _texture->getPictureRect();
    const Vec2 corner = picture.origin / atlas->getScaleFactor();
    const int64_t columns = int(picture.size.width) / _itemWidth, rows = int(picture.size.height) / _itemHeight;
    const int64_t end = std::min<int64_t>(_mapStartChar + columns * rows, 0x10000);
    for (int64_t code = std::max(_mapStartChar, 0); code < end; ++code) {
        const int64_t item = code - _mapStartChar;
        atlas->addLetterDefinition({.letteCharUTF16 = char16_t(code),
                                    .U = corner.x + float(item % columns) * cell.width,
                                    .V = corner.y + float(item / columns) * cell.height,
                                    .width = cell.width,
                                    .height = cell.height,
                                    .textureID = slot,
                                    .validDefinition = true,
                                    .xAdvance = _itemWidth});
    }
    return atlas;
}

} // namespace cocos2d
