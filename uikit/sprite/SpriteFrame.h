#pragma once

#include "uikit/texture/Texture2D.h"

namespace cocos2d {

// A picture that is a part of a texture. All values are in points. If the director's content scale factor changes, they
// change as well, so that the frame shows the same pixels. The rectangle is relative to the top left of the texture.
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

    SpriteFrame(Texture2D &texture, const Rect &rect, bool rotated, const Vec2 &offset, const Size &originalSize);

    Texture2D *getTexture() const { return _texture; }
    Rect getRect() const { return {_rect.origin * getScale(), _rect.size * getScale()}; }
    Rect getRectInPixels() const;
    bool isRotated() const { return _rotated; }
    Vec2 getOffset() const { return _offset * getScale(); }
    Size getOriginalSize() const { return _originalSize * getScale(); }

private:
    // Returns the current size of the points in which the members are given. It is 1 until the factor changes.
    float getScale() const;

    const float _contentScaleFactor; // when the frame was created
    const RefPtr<Texture2D> _texture;
    const Rect _rect;
    const Vec2 _offset;
    const Size _originalSize;
    const bool _rotated;
};

} // namespace cocos2d
