/*
 * Owns a texture on the device together with the sprite that shows it, and queues drawing into it
 * and saving from it. Creation and reading talk to the device at once, while begin(), end() and
 * saveToFile() only add work that runs with the render queue. Pixels are stored with premultiplied
 * alpha and are divided again when a straight image is read. The render target exists only after a
 * successful initialization, so the public calls check for it or for the texture first.
 */
#include "uikit/sprite/RenderTexture.h"

#include "engine/framework/Text.h"
#include "engine/kvimage/Pyramid.h"
#include "uikit/base/Director.h"
#include "uikit/base/Log.h"
#include "uikit/file/FileUtils.h"
#include "uikit/hal/Renderer.h"
#include "uikit/sprite/PictureSaving.h"
#include "uikit/sprite/RenderTexturePass.h"

namespace cocos2d {

namespace {

constexpr float kMaxSide = 1 << 20; // pixels; only makes sure that a side fits into an int

// Divides the colors by their alpha. Where light was added to a clear pixel, the alpha is too low for the colors, so it
// is raised to the brightest channel.
Color4B toStraight(const Color4B &premultiplied) {
    const auto &[r, g, b, a] = premultiplied;
    const int alpha = std::max({r, g, b, a});
    // Alpha 0 would divide by zero, and at 255 the colors are already straight.
    if (alpha == 0 || alpha == 255) return Color4B(premultiplied.toColor3B(), uint8_t(alpha));
    // Rounds to the nearest value: 64 at alpha 128 gives 128. No channel exceeds the raised alpha,
    // so the result stays within 255. For example, (200, 100, 0) with alpha 50 becomes (255, 128,
    // 0) with alpha 200.
    auto divide = [alpha](int channel) { return uint8_t((channel * 255 + alpha / 2) / alpha); };
    return {divide(r), divide(g), divide(b), uint8_t(alpha)};
}

} // namespace

// --- Creation

RenderTexture *RenderTexture::create(int width, int height, Texture2D::PixelFormat, unsigned) {
    auto *texture = makeAutoreleased<RenderTexture>();
    return texture->initWithWidthAndHeight(width, height) ? texture : nullptr;
}

RenderTexture::RenderTexture() = default;
RenderTexture::~RenderTexture() = default;

bool RenderTexture::initWithWidthAndHeight(int width, int height) {
    hal::Renderer &renderer = *hal::g_currentRenderer;
    const Size points{float(width), float(height)}, pixels = points * Director::getInstance()->getContentScaleFactor();
    // Checked in pixels, after scaling, so that neither side is cut to 0 below.
    if (std::min(pixels.width, pixels.height) < 1 || std::max(pixels.width, pixels.height) > kMaxSide) return false;
    const RefPtr texture = makeRef<Texture2D>();
    if (!texture->initWithHalTexture(
            renderer.createRenderTexture(int(pixels.width), int(pixels.height), hal::TextureFormat::A8R8G8B8, false)))
        return false;
    texture->setAliasTexParameters();
    texture->setPremultipliedAlpha(true);
    // Members change only from here on, so a failed call leaves the earlier texture and sprite in
    // place.
    _size = points;
    _shownPart = {0, 0, 1, 1};
    _halTexture = texture->getHalTexture();
    _renderTarget = renderer.createOffscreenRenderTarget();
    _renderTarget->setColorTexture(_halTexture);

    // Clears directly and not through the queue, so that the texture can be read or shown before
    // anything is drawn to it.
    TargetSwitch target;
    target.enter(_renderTarget);
    renderer.clear(hal::CLEAR_COLOR, {}, 1, 0);
    target.leave();

    // A repeated initialization replaces the sprite of the previous texture.
    removeChild(_sprite);
    _sprite = Sprite::createWithTexture(texture);
    // Some devices store the rows of a render texture from the bottom up, and the sprite makes up
    // for it.
    _sprite->setFlippedY(renderer.areRenderTexturesBottomUp());
    addChild(_sprite);
    return true;
}

Node *RenderTexture::clone() const {
    auto *copy = makeAutoreleased<RenderTexture>();
    copy->initWithWidthAndHeight(int(_size.width), int(_size.height));
    copy->copyProperties(*this);
    copy->_clearValues = _clearValues;
    copy->_keepMatrix = _keepMatrix;
    copy->_shownPart = _shownPart;
    copy->_autoDraw = _autoDraw;
    // The sprite is left out because the copy has made its own, which shows the copy's texture.
    for (Node *child : getChildren())
        if (child != _sprite) copy->addChild(child->clone());
    return copy;
}

// --- Drawing to the texture

// Ignores areas that are empty or contain NaN.
void RenderTexture::setVirtualViewport(const Vec2 &corner, const Rect &fullRect, const Rect &fullViewport) {
    if (!_halTexture) return;
    int width, height;
    _halTexture->getSize(&width, &height);
    const Vec2 offset = corner - fullRect.origin;
    // The position is a fraction of `fullRect`, the size a fraction of `fullViewport`. Corner
    // (100, 50) in a rectangle of 400 x 200 at the origin, with a texture of 256 x 256 pixels and
    // a viewport of 1024 x 512, gives position (0.25, 0.25) and size (0.25, 0.5).
    const Rect part{offset.x / fullRect.size.width, offset.y / fullRect.size.height,
                    float(width) / fullViewport.size.width, float(height) / fullViewport.size.height};
    // A division by 0 gives infinity or NaN, and either one carries over into the sums. The former
    // part is then kept.
    const bool isUsable = std::isfinite(part.getMaxX()) && std::isfinite(part.getMaxY());
    if (isUsable && std::min(part.size.width, part.size.height) > 0) _shownPart = part;
}

void RenderTexture::begin() {
    if (!_renderTarget) return;
    Director &director = *Director::getInstance();
    // The view is put together here, so the matrix setting and the viewport have to be set before
    // begin().
    const RefPtr pass = makeRef<RenderTexturePass>(
        *this,
        RenderTexturePass::View{_renderTarget, _keepMatrix, _keepMatrix ? director.getWinSize() : _size, _shownPart});
    // The local reference ends with this method, but the pass is needed until the queue has run.
    director.keepUntilDrawn(pass);
    pass->open(*director.getRenderer());
}

void RenderTexture::end() { RenderTexturePass::close(*this); }

void RenderTexture::visit(IRenderer *renderer, const Mat4 &parentTransform, uint32_t parentFlags) {
    if (!isVisible()) return;
    // The children miss visits while they are not drawn, so their transforms have to be updated.
    const uint32_t flags = processParentFlags(parentTransform, parentFlags) | FLAGS_TRANSFORM_DIRTY;
    if (!_sprite || !isVisitableByVisitingCamera()) return;
    // The sprite is a normal child that can be removed or moved elsewhere. This node then no
    // longer shows it, but still draws the others to the texture.
    if (_sprite->getParent() == this) _sprite->visit(renderer, _modelViewTransform, flags);
    if (!_autoDraw) return;
    begin();
    // The sprite is skipped, as it would draw the texture into itself.
    for (Node *child : getChildren())
        if (child != _sprite) RefPtr(child)->visit(renderer, _modelViewTransform, flags); // a list may run a script
    end();
}

// --- Reading the texture

RefPtr<Image> RenderTexture::readImage(bool straight) const {
    if (!_halTexture) return nullptr;
    int width, height;
    _halTexture->getSize(&width, &height);
    std::vector<Color4B> pixels = hal::g_currentRenderer->readPixels(_renderTarget);
    // Without this step the colors stay multiplied by alpha, which is how they look on black.
    if (straight) std::ranges::transform(pixels, pixels.begin(), toStraight);
    const std::span bytes(reinterpret_cast<const uint8_t *>(pixels.data()), pixels.size() * sizeof(Color4B));
    RefPtr picture = makeRef<Image>();
    return picture->initWithRawData(bytes, width, height) ? picture : nullptr;
}

RefPtr<Image> RenderTexture::newImage(bool flip) const {
    RefPtr picture = readImage(true);
    // The rows are turned when `flip` is false, not when it is true.
    if (picture && !flip) picture->getPyramid()->GetLevel(0)->FlipVertical();
    return picture;
}

bool RenderTexture::saveToFile(const std::string &filename, bool isRGBA, SaveCallback callback) {
    const std::string lower = kivo::sys::ToLowerCopy(filename);
    // The extension may be anywhere in the name: "a.png.bak" is saved as PNG. A name with neither
    // extension, such as "a.bmp", is kept but gets JPEG data.
    if (lower.find(".png") != lower.npos) return saveToFile(filename, Image::Format::PNG, isRGBA, std::move(callback));
    if (lower.find(".jpg") == lower.npos)
        logWithLevel(kLogDetail, "Only PNG and JPG format are supported now!");
    else if (isRGBA)
        logWithLevel(kLogDetail, "RGBA is not supported for JPG format.");
    // Passes false for alpha, so that the other overload does not log the same message again.
    return saveToFile(filename, Image::Format::JPG, false, std::move(callback));
}

bool RenderTexture::saveToFile(const std::string &filename, Image::Format format, bool isRGBA, SaveCallback callback) {
    if (!_renderTarget || (format != Image::Format::PNG && format != Image::Format::JPG)) return false;
    if (isRGBA && format == Image::Format::JPG) logWithLevel(kLogDetail, "RGBA is not supported for JPG format");
    const RefPtr saving = makeRef<PictureSaving>(*this, FileUtils::getInstance()->getWritablePath() + filename, format,
                                                 isRGBA && format == Image::Format::PNG, std::move(callback));
    Director &director = *Director::getInstance();
    // The queue gets a command that is a member of this object, so the object has to outlive this
    // method.
    director.keepUntilDrawn(saving);
    saving->queue(*director.getRenderer());
    // Means that the saving is queued. Whether the file could be written is not known yet.
    return true;
}

} // namespace cocos2d
