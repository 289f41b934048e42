/*
 * Turns a file, a texture or a sprite frame into one textured quad and queues it for drawing. A
 * file is looked up in the shared textures first, and loaded as a texture of its own otherwise.
 * The ways to set a picture lead to setTextureRect() and updateQuad(), which prepare the quad, so
 * that draw() only has to decide on visibility and material. _rect is relative to the texture,
 * _frameRect is the frame's place in it, and _mergedUse is held only for a picture in a shared
 * texture.
 */
#include "uikit/sprite/Sprite.h"

#include "uikit/base/Director.h"
#include "uikit/base/Log.h"
#include "uikit/base/StringUtils.h"
#include "uikit/render/IRenderer.h"
#include "uikit/shader/GLProgram.h"
#include "uikit/sprite/MergedSpriteFrameMgr.h"
#include "uikit/sprite/SpriteBatchNode.h"
#include "uikit/sprite/SpriteFrameCache.h"
#include "uikit/texture/Image.h"
#include "uikit/texture/TextureCache.h"

namespace cocos2d {

namespace {

void reportFailure(const std::string &picture) {
    logWithLevel(kLogError, "cocos2d: Sprite: cannot load image \"%s\"", picture.c_str());
}

TextureCache &getTextureCache() { return *Director::getInstance()->getTextureCache(); }

Texture2D *getWhiteTexture() {
    const std::string key = "/cc_2x2_white_image";
    // The key names no file. It only lets all white sprites find the one texture that the first of
    // them adds below.
    if (Texture2D *texture = getTextureCache().getTextureForExactKey(key)) return texture;
    Image image;
    image.initWithRawData(std::vector<uint8_t>(2 * 2 * 4, 255), 2, 2);
    return getTextureCache().addImage(&image, key);
}

} // namespace

// --- Creation

Sprite *Sprite::create(const std::string &filename) {
    auto *sprite = makeAutoreleased<Sprite>();
    return sprite->initWithFile(filename) ? sprite : nullptr;
}

Sprite *Sprite::create(const std::string &filename, const Rect &rect) {
    Sprite *sprite = create(filename);
    if (sprite) sprite->setTextureRect(rect);
    return sprite;
}

Sprite *Sprite::createWithTexture(Texture2D *texture) {
    // Without this check, null would give a white sprite without a size instead of null.
    if (!texture) return nullptr;
    auto *sprite = makeAutoreleased<Sprite>();
    sprite->showWhole(texture);
    return sprite;
}

Sprite *Sprite::createWithTexture(Texture2D *texture, const Rect &rect, bool rotated) {
    auto *sprite = makeAutoreleased<Sprite>();
    sprite->initWithTexture(texture, rect, rotated);
    return sprite;
}

Sprite *Sprite::createWithSpriteFrame(SpriteFrame *frame) {
    auto *sprite = makeAutoreleased<Sprite>();
    return sprite->initWithSpriteFrame(frame) ? sprite : nullptr;
}

Sprite *Sprite::createWithSpriteFrameName(const std::string &name) {
    return createWithSpriteFrame(SpriteFrameCache::getInstance()->getSpriteFrameByName(name));
}

Sprite *Sprite::createAlike(const Sprite &source) {
    auto *sprite = makeAutoreleased<Sprite>();
    // The qualified call copies only what Sprite and Node know, even if the source is of a derived
    // class.
    sprite->Sprite::copyProperties(source);
    return sprite;
}

// Defined here because the header only declares MergedFrameUse, and unique_ptr needs the complete
// type to delete it.
Sprite::~Sprite() = default;

Sprite::Sprite() {
    setAnchorPoint(Vec2::ANCHOR_MIDDLE);
    setDefaultProgram(GLProgram::SHADER_NAME_POSITION_TEXTURE_COLOR_NO_MVP);
    _quad.setColor(Color4B::WHITE);
}

bool Sprite::initWithFile(const std::string &filename) {
    // If both ways fail, nothing has been changed yet, and the sprite still shows its old picture.
    if (showMerged(filename)) return true;
    Texture2D *texture = getTextureCache().addImage(filename);
    if (texture) showWhole(texture);
    return texture;
}

bool Sprite::initWithTexture(Texture2D *texture, const Rect &rect, bool rotated) {
    setTexture(texture);
    // setTexture() returns early if the texture is the same, so the frame and the shared use must
    // be dropped here as well.
    _spriteFrame = nullptr;
    _mergedUse.reset();
    _offset = Vec2::ZERO;
    setTextureRect(rect, rotated, rect.size);
    return true;
}

bool Sprite::initWithSpriteFrame(SpriteFrame *frame) {
    setSpriteFrame(frame);
    return frame;
}

void Sprite::copyProperties(const Node &source) {
    const auto &sprite = static_cast<const Sprite &>(source);
    _texture = sprite._texture;
    _spriteFrame = sprite._spriteFrame;
    _frameRect = sprite._frameRect;
    // Each sprite needs a use of its own, because the reload callback is bound to one sprite.
    if (sprite._mergedUse) _mergedUse = useMerged(sprite._mergedUse->getFrame()->fullPath);
    _offset = sprite._offset;
    _flippedX = sprite._flippedX;
    _flippedY = sprite._flippedY;
    _blendFunc = sprite._blendFunc;
    setOpacityModifyRGB(sprite._opacityModifyRGB);
    // Computes the quad, so the offset and the flips must be copied before. It also sets the
    // content size, so Node's properties come after it and are not overwritten.
    setTextureRect(sprite._rect, sprite._rectRotated, sprite._untrimmedSize);
    Node::copyProperties(source);
}

// --- Shared textures

std::unique_ptr<MergedFrameUse> Sprite::useMerged(const std::string &filename) {
    return MergedSpriteFrameMgr::getInstance()->addSpriteFrame(
        filename, [this](const std::string &fullPath) { reloadMerged(fullPath); });
}

// Releases the old use last, because it may be one of the same picture.
bool Sprite::showMerged(const std::string &filename) {
    std::unique_ptr<MergedFrameUse> use = useMerged(filename);
    if (!use) return false;
    // showFrame() may reset _mergedUse through setTexture(). The new use therefore waits in a
    // local variable until that is done.
    showFrame(*use->getFrame());
    _mergedUse = std::move(use);
    return true;
}

// The picture may have moved. The sprite shows the same part of it, in the same way.
void Sprite::reloadMerged(const std::string &fullPath) {
    // Everything that initWithFile() overwrites is saved first. If the frame was at (100,40) and
    // the rectangle at (110,45), the corner is (10,5); when the picture moves to (300,0), the
    // rectangle goes to (310,5).
    const Vec2 corner = _rect.origin - _frameRect.origin;
    const Size size = _rect.size, untrimmedSize = _untrimmedSize, contentSize = Node::getContentSize();
    const BlendFunc blend = _blendFunc;
    const bool rotated = _rectRotated, premultiplied = _texture->hasPremultipliedAlpha();
    if (!Sprite::initWithFile(fullPath)) return showWhole(nullptr);
    setTextureRect({_rect.origin + corner, size}, rotated, untrimmedSize);
    // setTextureRect() has just set the untrimmed size, which would replace a content size set by
    // the user.
    setContentSize(contentSize);
    // Only a blending that differs from the old texture's default is restored. Otherwise the
    // default of the new texture stays, which may be another one.
    if (blend != BlendFunc::forAlpha(premultiplied)) _blendFunc = blend;
}

// --- The picture

// A picture with a border becomes a frame, so that later rectangles are relative to the picture's own corner.
void Sprite::showWhole(Texture2D *texture) {
    if (!texture || !texture->getRegion()) {
        initWithTexture(texture, {Vec2::ZERO, texture ? texture->getContentSize() : Size::ZERO});
        return;
    }
    const float scale = Director::getInstance()->getContentScaleFactor();
    const Rect &region = *texture->getRegion();
    // The region is in pixels, a frame in points. At a scale factor of 2, a region at (2,2) of
    // 100x60 becomes a frame at (1,1) of 50x30.
    setSpriteFrame(SpriteFrame::createWithTexture(texture, {region.origin / scale, region.size / scale}));
}

void Sprite::setTexture(const std::string &filename) {
    if (Sprite::initWithFile(filename)) return;
    reportFailure(filename);
    // Leaves the white texture with an empty rectangle, so updateQuad() clears _hasQuad and
    // nothing is drawn.
    showWhole(nullptr);
}

void Sprite::setTexture(Texture2D *texture) {
    if (!texture) texture = getWhiteTexture();
    // The same texture keeps its frame, shared use and blending, even a blending set by the user.
    if (texture == _texture) return;
    // The rectangle was placed in the shared texture. In the new one it counts from the picture's
    // own corner: (310,5) in a frame at (300,0) becomes (10,5).
    if (_mergedUse) _rect.origin -= _frameRect.origin;
    _texture = texture;
    _spriteFrame = nullptr;
    _mergedUse.reset();
    _blendFunc = BlendFunc::forAlpha(texture->hasPremultipliedAlpha());
    setOpacityModifyRGB(texture->hasPremultipliedAlpha());
    updateQuad();
}

void Sprite::setSpriteFrame(SpriteFrame *frame) {
    if (!frame) return;
    // The sprite itself may hold the last reference, which setTexture() drops while the frame is
    // still needed.
    const RefPtr held(frame);
    // Goes back to the file, so that this sprite registers its own use and is told when the
    // picture moves.
    if (const auto *merged = dynamic_cast<MergedSpriteFrame *>(frame)) return Sprite::setTexture(merged->fullPath);
    showFrame(*frame);
    _mergedUse.reset();
}

void Sprite::showFrame(SpriteFrame &frame) {
    // Must come first, because a change of texture clears _spriteFrame. _mergedUse is left to the
    // callers: showMerged() replaces it and setSpriteFrame() drops it.
    setTexture(frame.getTexture());
    _spriteFrame = &frame;
    _frameRect = frame.getRect();
    _offset = frame.getOffset();
    setTextureRect(_frameRect, frame.isRotated(), frame.getOriginalSize());
}

void Sprite::setSpriteFrame(const std::string &name) {
    SpriteFrame *frame = SpriteFrameCache::getInstance()->getSpriteFrameByName(name);
    frame ? setSpriteFrame(frame) : reportFailure(name);
}

SpriteFrame *Sprite::getSpriteFrame() const {
    // The original frame is good only while the whole of it is shown. Otherwise a new one
    // describes the current part; it is null if there is no texture yet.
    if (_spriteFrame && _frameRect == _rect) return _spriteFrame;
    return SpriteFrame::createWithTexture(_texture, _rect, _rectRotated, _offset, _untrimmedSize);
}

void Sprite::setTextureRect(const Rect &rect) {
    Vec2 origin = _rectRotated ? Vec2{rect.origin.y, rect.origin.x} : rect.origin;
    if (_spriteFrame) {
        _frameRect = _spriteFrame->getRect(); // the content scale factor may have changed
        origin += _frameRect.origin;
    }
    // The rectangle's size is also passed as the untrimmed size, so a part chosen this way has no
    // clear margin around it.
    setTextureRect({origin, rect.size}, _rectRotated, rect.size);
}

void Sprite::setTextureRect(const Rect &rect, bool rotated, const Size &untrimmedSize) {
    _rect = rect;
    _rectRotated = rotated;
    _untrimmedSize = untrimmedSize;
    setContentSize(_untrimmedSize);
    updateQuad();
}

void Sprite::setFlippedX(bool flipped) {
    if (std::exchange(_flippedX, flipped) != flipped) updateQuad();
}

void Sprite::setFlippedY(bool flipped) {
    if (std::exchange(_flippedY, flipped) != flipped) updateQuad();
}

void Sprite::updateQuad() {
    _hasQuad = _texture && !_texture->getContentSizeInPixels().isEmpty() && !_rect.size.isEmpty();
    if (!_hasQuad) return;

    const Vec2 margin{_untrimmedSize.width - _rect.size.width, _untrimmedSize.height - _rect.size.height};
    // Puts the trimmed picture where it was in the original. With 60x40 left of 100x80 and the
    // offset (5,-10), half the margin is (20,20) and the corner (25,10). Flipping in x mirrors the
    // offset, which gives (15,10).
    const Rect rect(margin / 2 + Vec2{_flippedX ? -_offset.x : _offset.x, _flippedY ? -_offset.y : _offset.y},
                    _rect.size);
    _quad.setCorners(rect);
    _cullsItself = rect.getMinX() >= 0 && rect.getMinY() >= 0; // checkVisibility() needs boxes from the origin on

    const Size whole = _texture->getContentSize();
    // A rotated picture lies on its side in the texture: 60x40 covers 40 across and 60 down.
    const Rect stored(_rect.origin, _rectRotated ? Size{_rect.size.height, _rect.size.width} : _rect.size);
    _quad.setTexCoords(stored, whole);
    Tex2F &tl = _quad.tl.texCoords, &bl = _quad.bl.texCoords, &tr = _quad.tr.texCoords, &br = _quad.br.texCoords;
    // After the clockwise turn, the picture's top left is stored at the top right, so each corner
    // takes the coordinates of the next. The flips follow because they swap the sides of the
    // upright picture. std::tuple copies the values before any is overwritten.
    if (_rectRotated) std::tie(tl, tr, br, bl) = std::tuple(tr, br, bl, tl);
    if (_flippedX) std::tie(tl, tr, bl, br) = std::tuple(tr, tl, br, bl);
    if (_flippedY) std::tie(tl, bl, tr, br) = std::tuple(bl, tl, br, tr);
}

// --- Appearance

void Sprite::setOpacityModifyRGB(bool modify) {
    _opacityModifyRGB = modify;
    updateColor();
}

void Sprite::updateColor() {
    const Color4B color(getDisplayedColor(), getDisplayedOpacity());
    // Premultiplied textures need the color scaled by the opacity too: at half opacity, a red of
    // 200 becomes about 100.
    _quad.setColor(_opacityModifyRGB ? color.premultiplied() : color);
}

std::string Sprite::getDescription() const {
    return StringUtils::format("<Sprite | Tag = %d, TextureID = hidden>", getTag());
}

void Sprite::draw(IRenderer *renderer, const Mat4 &transform, uint32_t flags) {
    // _hasQuad implies a texture, so the second test may use it.
    if (!_hasQuad || !_texture->getHalTexture()) return;
    if (_cullsItself && !renderer->checkVisibility(transform, {_quad.tr.vertices.x, _quad.tr.vertices.y})) return;
    const SpriteBatchNode *batch = SpriteBatchNode::getVisiting();
    // A sprite with another texture cannot share the batch's material and keeps its own program
    // and blending.
    const bool batched = batch && batch->getTexture() == _texture;
    _quadCommand.init(getGlobalZOrder(), _texture, batched ? batch->getGLProgramState() : getGLProgramState(),
                      batched ? batch->getBlendFunc() : _blendFunc, &_quad, 1, transform, flags);
    renderer->addCommand(&_quadCommand);
}

} // namespace cocos2d
