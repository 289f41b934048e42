#pragma once

#include "uikit/font/Font.h"
#include "uikit/texture/Texture2D.h"

namespace cocos2d {

// A font made from a picture of equal cells. Row by row from the top left, they show consecutive characters.
class FontCharMap : public Font {
public:
    // Logs an error and returns null if there is no texture, if it is smaller than a cell, or if a cell has no size.
    static RefPtr<FontCharMap> create(Texture2D *texture, int itemWidth, int itemHeight, int startCharMap);
    FontCharMap(Texture2D &texture, int itemWidth, int itemHeight, int startCharMap)
        : _texture(&texture), _itemWidth(itemWidth), _itemHeight(itemHeight), _mapStartChar(startCharMap) {}

    RefPtr<FontAtlas> createFontAtlas() override;
    int getFontMaxHeight() const override { return _itemHeight; }

private:
    const RefPtr<Texture2D> _texture;
    const int _itemWidth;
    const int _itemHeight;
    const int _mapStartChar;
};

} // namespace cocos2d
