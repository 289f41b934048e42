#pragma once

#include "uikit/texture/Texture2D.h"

namespace cocos2d {

// A picture that is a part of a texture. All is in points; the rectangle counts from the texture's top left.
//
// A sheet may have trimmed the picture's clear edges: it then had the original size, and the offset leads from the
// middle of that to the middle of what is left, y up. A rotated one is stored a quarter turn clockwise; the
// rectangle's size is that before the turn.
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
