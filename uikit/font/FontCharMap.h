#pragma once

#include "uikit/font/Font.h"
#include "uikit/texture/Texture2D.h"

namespace cocos2d {

// A font that is a picture of equal cells: row by row from the top left, they are the characters from the first on.
class FontCharMap : public Font {
public:
    // Null, with a line in the log, without a texture or when it holds no whole cell.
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
