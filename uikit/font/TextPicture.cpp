/*
 * Allocates the pixels of a text in main memory and later passes them to a texture in one piece.
 */
#include "uikit/font/TextPicture.h"

#include "uikit/base/Configuration.h"
#include "uikit/base/Log.h"
#include "uikit/texture/Texture2D.h"

namespace cocos2d {

TextPicture TextPicture::create(int64_t width, int64_t height, const Color4B &background) {
    if (width <= 0 || height <= 0) return {};
    if (std::max(width, height) > Configuration::getInstance()->getMaxTextureSize()) {
        logWithLevel(kLogError, "cocos2d: a text of %ld x %ld pixels is too large for a texture", long(width),
                     long(height));
        return {};
    }
    // The check above has limited both sides to the texture size, so narrowing them to int loses
    // nothing.
    return {int(width), int(height), std::vector(size_t(width * height), background)};
}

bool TextPicture::moveInto(Texture2D &texture) && {
    // Taken into a local, so the memory is freed on return even if the texture fails.
    const std::vector<Color4B> taken = std::move(pixels);
    return !taken.empty() && texture.initWithData(taken.data(), taken.size() * sizeof(Color4B),
                                                  Texture2D::PixelFormat::RGBA8888, width, height);
}

} // namespace cocos2d
