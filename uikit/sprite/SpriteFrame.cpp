#include "uikit/sprite/SpriteFrame.h"

#include "uikit/base/Director.h"
#include "uikit/texture/TextureCache.h"

namespace cocos2d {

SpriteFrame *SpriteFrame::create(const std::string &filename, const Rect &rect) {
    return createWithTexture(Director::getInstance()->getTextureCache()->addImage(filename), rect);
}

SpriteFrame *SpriteFrame::createWithTexture(Texture2D *texture, const Rect &rect) {
    return createWithTexture(texture, rect, false, Vec2::ZERO, rect.size);
}

SpriteFrame *SpriteFrame::createWithTexture(Texture2D *texture, const Rect &rect, bool rotated, const Vec2 &offset,
                                            const Size &originalSize) {
    return texture ? makeAutoreleased<SpriteFrame>(*texture, rect, rotated, offset, originalSize) : nullptr;
}

Rect SpriteFrame::getRectInPixels() const {
    const float scale = Director::getInstance()->getContentScaleFactor();
    return {_rect.origin * scale, _rect.size * scale};
}

} // namespace cocos2d
