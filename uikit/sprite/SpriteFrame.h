#pragma once

#include "uikit/texture/Texture2D.h"

namespace cocos2d {

// A picture that is a part of a texture. All values are in points. The rectangle is relative to the top left of the
// texture.
//
// A sheet may have trimmed the clear edges of the picture. `originalSize` is the size before that. `offset` leads from
// the center of the original picture to the center of the rest, with y up. A rotated picture is stored with a quarter
// turn clockwise; the size of the rectangle is that before the rotation.
class SpriteFrame : public Ref {
public:
    // Null without a texture.
    static SpriteFrame *create(const std::string &filename, const Rect &rect);
    static SpriteFrame *createWithTexture(Texture2D *texture, const Rect &rect);
    static SpriteFrame *createWithTexture(Texture2D *texture, const Rect &rect, bool rotated, const Vec2 &offset,
                                          const Size &originalSize);

    SpriteFrame(Texture2D &texture, const Rect &rect, bool rotated, const Vec2 &offset, const Size &originalSize)
        : _texture(&texture), _rect(rect), _offset(offset), _originalSize(originalSize), _rotated(rotated) {}

    Texture2D *getTexture() const { return _texture; }
    const Rect &getRect() const { return _rect; }
    Rect getRectInPixels() const;
    bool isRotated() const { return _rotated; }
    const Vec2 &getOffset() const { return _offset; }
    const Size &getOriginalSize() const { return _originalSize; }

private:
    const RefPtr<Texture2D> _texture;
    const Rect _rect;
    const Vec2 _offset;
    const Size _originalSize;
    const bool _rotated;
};

} // namespace cocos2d
