/*
 * Describes a part of a texture in points and keeps it on the same pixels when the content scale
 * factor changes. The values stay as they were given, and the getters convert them with
 * getScale().
 */
#include "uikit/sprite/SpriteFrame.h"

#include "uikit/base/Director.h"
#include "uikit/texture/TextureCache.h"

namespace cocos2d {

SpriteFrame *SpriteFrame::create(const std::string &filename, const Rect &rect) {
    return createWithTexture(Director::getInstance()->getTextureCache()->addImage(filename), rect);
}

SpriteFrame *SpriteFrame::createWithTexture(Texture2D *texture, const Rect &rect) {
    // Without trimming, the original size is that of the rectangle and the centers coincide.
    return createWithTexture(texture, rect, false, Vec2::ZERO, rect.size);
}

SpriteFrame *SpriteFrame::createWithTexture(Texture2D *texture, const Rect &rect, bool rotated, const Vec2 &offset,
                                            const Size &originalSize) {
    return texture ? makeAutoreleased<SpriteFrame>(*texture, rect, rotated, offset, originalSize) : nullptr;
}

SpriteFrame::SpriteFrame(Texture2D &texture, const Rect &rect, bool rotated, const Vec2 &offset,
                         const Size &originalSize)
    : _contentScaleFactor(Director::getInstance()->getContentScaleFactor()), _texture(&texture), _rect(rect),
      _offset(offset), _originalSize(originalSize), _rotated(rotated) {}

Rect SpriteFrame::getRectInPixels() const {
    // Uses the factor from the creation, to which _rect belongs, so the result never changes.
    return {_rect.origin * _contentScaleFactor, _rect.size * _contentScaleFactor};
}

// For a frame created at factor 2 and read at 4, this is 0.5: a width of 100 points reads as 50,
// and both are 200 pixels.
float SpriteFrame::getScale() const { return _contentScaleFactor / Director::getInstance()->getContentScaleFactor(); }

} // namespace cocos2d
