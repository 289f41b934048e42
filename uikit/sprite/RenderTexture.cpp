#include "uikit/sprite/RenderTexture.h"

#include "engine/common/WholeFile.h"
#include "engine/kvimage/ImageLoader.h"
#include "engine/kvimage/Pyramid.h"
#include "uikit/base/Director.h"
#include "uikit/base/GLView.h"
#include "uikit/base/Log.h"
#include "uikit/event/EventDispatcher.h"
#include "uikit/file/FileUtils.h"
#include "uikit/hal/Renderer.h"
#include "uikit/render/Canvas.h"
#include "uikit/render/GLStateCache.h"
#include "uikit/render/IRenderer.h"

namespace cocos2d {

namespace {

namespace image = kivo::image;

constexpr auto kProjection = MATRIX_STACK_TYPE::MATRIX_STACK_PROJECTION;
constexpr float kDepth = 1024;          // points before and behind the texture
constexpr float kLargestSide = 1 << 20; // pixels; only so that it is an int

// A projection that fills the target with that part of what it filled it with.
Mat4 enlarge(const Rect &part, const Mat4 &projection) {
    if (part == Rect(0, 0, 1, 1)) return projection;
    Mat4 enlarged = Mat4::IDENTITY;
    enlarged.m[0] = 1 / part.size.width;
    enlarged.m[5] = 1 / part.size.height;
    enlarged.m[12] = (1 - 2 * part.getMidX()) / part.size.width;
    enlarged.m[13] = (1 - 2 * part.getMidY()) / part.size.height;
    return enlarged * projection;
}

// Goes to another target, free of the clips that hold, and back to all as it was.
class TargetSwitch {
public:
    void enter(const std::shared_ptr<hal::OffscreenRenderTarget> &target) {
        hal::Renderer &renderer = *hal::g_currentRenderer;
        hal::RenderStates &states = *renderer.getRenderStates();
        _outer = renderer.getOffscreenRenderTarget();
        _scissor = renderer.getScissor();
        _scissorTest = std::exchange(states.raster.scissorTest, false);
        _stencilTest = std::exchange(states.stencil.enabled, false);
        renderer.setOffscreenRenderTarget(target);
        GL::invalidateStateCache();
    }

    void leave() {
        hal::Renderer &renderer = *hal::g_currentRenderer;
        hal::RenderStates &states = *renderer.getRenderStates();
        renderer.setOffscreenRenderTarget(_outer);
        if (!std::exchange(_outer, nullptr)) Director::getInstance()->setViewport();
        renderer.setScissor(_scissor.x, _scissor.y, _scissor.width, _scissor.height);
        states.raster.scissorTest = _scissorTest;
        states.stencil.enabled = _stencilTest;
        GL::invalidateStateCache();
    }

private:
    std::shared_ptr<hal::OffscreenRenderTarget> _outer;
    hal::PixelRect _scissor;
    bool _scissorTest = false, _stencilTest = false;
};

bool writePicture(const Image &picture, const std::string &path, Image::Format format, bool withAlpha) {
    const auto pixels = picture.getPyramid()->CreateConverted(image::ImageLoader::GetNativePixelFormat(withAlpha));
    const auto type = format == Image::Format::PNG ? image::ImageFileType::PNG : image::ImageFileType::JPG;
    uint32_t size = 0;
    const image::SharedBytes file = pixels ? pixels->Save(type, size) : nullptr;
    return file && kivo::common::WriteWholeFile(path, file.get(), size);
}

} // namespace

// One `begin` with its `end`; a frame may have several of one texture. The director holds it until it is drawn. Its two
// commands stand round its group, so that they run in pairs whatever is queued within.
class RenderTexture::Pass : public Ref {
public:
    explicit Pass(RenderTexture &owner)
        : _owner(&owner), _keepMatrix(owner._keepMatrix), _shownPart(owner._shownPart),
          _projected(_keepMatrix ? Director::getInstance()->getWinSize() : owner._size),
          _canvas(_shownPart.origin.x * _projected.width, _shownPart.origin.y * _projected.height,
                  _shownPart.size.width * _projected.width, _shownPart.size.height * _projected.height) {
        _beginCommand.func = [this] { onBegin(); };
        _endCommand.func = [this] { onEnd(); };
    }
    ~Pass() override {
        while (std::ranges::count(s_open, this)) closeInnermost();
    }

    void open(IRenderer &renderer) {
        const float order = _owner->getGlobalZOrder();
        _beginCommand.init(order);
        _groupCommand.init(order);
        _endCommand.init(order);
        renderer.addCommand(&_beginCommand);
        renderer.addCommand(&_groupCommand);
        renderer.addCommand(&_endCommand);
        renderer.pushGroup(_groupCommand.getRenderQueueID());
        s_open.push_back(this);
        g_offscreenCanvas = _canvas;
    }

    static void close(const RenderTexture &owner) {
        auto isOwn = [&owner](const Pass *pass) { return pass->_owner == &owner; };
        if (std::ranges::none_of(s_open, isOwn)) return;
        while (!isOwn(closeInnermost())) {
        }
    }

private:
    static const Pass *closeInnermost() {
        const Pass *pass = s_open.back();
        s_open.pop_back();
        g_offscreenCanvas = s_open.empty() ? std::nullopt : std::optional(s_open.back()->_canvas);
        if (const Director *director = Director::findInstance()) director->getRenderer()->popGroup();
        return pass;
    }

    void onBegin() {
        Director &director = *Director::getInstance();
        _outerCanvas = std::exchange(g_offscreenCanvas, _canvas);
        director.pushMatrix(kProjection);
        director.loadMatrix(kProjection, enlarge(_shownPart, _keepMatrix ? director.getMatrix(kProjection)
                                                                         : Mat4::createOrthographicOffCenter(
                                                                               0, _projected.width, 0,
                                                                               _projected.height, -kDepth, kDepth)));
        _switch.enter(_owner->_renderTarget);
    }

    void onEnd() {
        _switch.leave();
        Director::getInstance()->popMatrix(kProjection);
        g_offscreenCanvas = _outerCanvas;
    }

    static inline std::vector<Pass *> s_open; // the innermost last

    const RefPtr<RenderTexture> _owner;
    const bool _keepMatrix;
    const Rect _shownPart;
    const Size _projected;
    const Rect _canvas;
    std::optional<Rect> _outerCanvas;
    TargetSwitch _switch;
    GroupCommand _groupCommand;
    CustomCommand _beginCommand, _endCommand;
};

// One file that is waiting to be written; the director holds it.
class RenderTexture::Saving : public Ref {
public:
    Saving(RenderTexture &owner, std::string path, Image::Format format, bool withAlpha, SaveCallback callback)
        : _owner(&owner), _path(std::move(path)), _format(format), _withAlpha(withAlpha),
          _callback(std::move(callback)) {
        command.init(owner.getGlobalZOrder());
        command.func = [this] { onSaveToFile(); };
    }

    CustomCommand command;

private:
    void onSaveToFile() {
        const RefPtr picture = _owner->newImage();
        if (!picture || !writePicture(*picture, _path, _format, _withAlpha))
            return logWithLevel(kLogError, "cocos2d: RenderTexture: cannot save %s", _path.c_str());
        if (!_callback) return;
        // Not from within the queue: a script may destroy what is being drawn, and what it queues would be lost.
        _listener = EventDispatcher::getInstance()->addCustomEventListener(
            Director::EVENT_AFTER_DRAW, [self = RefPtr(this)](EventCustom *) { self->callBack(); });
    }

    void callBack() {
        const RefPtr self(this);
        EventDispatcher::getInstance()->removeEventListener(_listener);
        _callback(_owner, _path);
    }

    const RefPtr<RenderTexture> _owner;
    const std::string _path;
    const Image::Format _format;
    const bool _withAlpha;
    const SaveCallback _callback;
    EventListener *_listener = nullptr; // which holds this
};

// --- Making it

RenderTexture *RenderTexture::create(int width, int height, Texture2D::PixelFormat, unsigned) {
    auto *texture = makeAutoreleased<RenderTexture>();
    return texture->initWithWidthAndHeight(width, height) ? texture : nullptr;
}

RenderTexture::RenderTexture() = default;
RenderTexture::~RenderTexture() = default;

bool RenderTexture::initWithWidthAndHeight(int width, int height) {
    hal::Renderer &renderer = *hal::g_currentRenderer;
    const Size points{float(width), float(height)}, pixels = points * Director::getInstance()->getContentScaleFactor();
    if (std::min(pixels.width, pixels.height) < 1 || std::max(pixels.width, pixels.height) > kLargestSide) return false;
    const RefPtr texture = makeRef<Texture2D>();
    if (!texture->initWithHalTexture(
            renderer.createRenderTexture(int(pixels.width), int(pixels.height), hal::TextureFormat::A8R8G8B8, false)))
        return false;
    texture->setAliasTexParameters();
    texture->setPremultipliedAlpha(true);
    _size = points;
    _shownPart = {0, 0, 1, 1};
    _halTexture = texture->getHalTexture();
    _renderTarget = renderer.createOffscreenRenderTarget();
    _renderTarget->setColorTexture(_halTexture);

    TargetSwitch target;
    target.enter(_renderTarget);
    renderer.clear(hal::CLEAR_COLOR, {}, 1, 0);
    target.leave();

    removeChild(_sprite);
    _sprite = Sprite::createWithTexture(texture);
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
    for (Node *child : getChildren())
        if (child != _sprite) copy->addChild(child->clone());
    return copy;
}

// --- Drawing into it

// What has no area, or is no number, is ignored.
void RenderTexture::setVirtualViewport(const Vec2 &corner, const Rect &fullRect, const Rect &fullViewport) {
    if (!_halTexture) return;
    int width, height;
    _halTexture->getSize(&width, &height);
    const Vec2 offset = corner - fullRect.origin;
    const Rect part{offset.x / fullRect.size.width, offset.y / fullRect.size.height,
                    float(width) / fullViewport.size.width, float(height) / fullViewport.size.height};
    const bool isUsable = std::isfinite(part.getMaxX()) && std::isfinite(part.getMaxY());
    if (isUsable && std::min(part.size.width, part.size.height) > 0) _shownPart = part;
}

void RenderTexture::begin() {
    if (!_renderTarget) return;
    Director &director = *Director::getInstance();
    const RefPtr pass = makeRef<Pass>(*this);
    director.keepUntilDrawn(pass);
    pass->open(*director.getRenderer());
}

void RenderTexture::end() { Pass::close(*this); }

void RenderTexture::visit(IRenderer *renderer, const Mat4 &parentTransform, uint32_t parentFlags) {
    if (!isVisible()) return;
    // The children miss the visits while they are not drawn.
    const uint32_t flags = processParentFlags(parentTransform, parentFlags) | FLAGS_TRANSFORM_DIRTY;
    if (!_sprite || !isVisitableByVisitingCamera()) return;
    if (_sprite->getParent() == this) _sprite->visit(renderer, _modelViewTransform, flags);
    if (!_autoDraw) return;
    begin();
    for (Node *child : getChildren())
        if (child != _sprite) child->visit(renderer, _modelViewTransform, flags);
    end();
}

// --- Reading it

RefPtr<Image> RenderTexture::newImage(bool flip) const {
    if (!_halTexture) return nullptr;
    int width, height;
    _halTexture->getSize(&width, &height);
    const std::vector<Color4B> pixels = hal::g_currentRenderer->readPixels(_renderTarget);
    const std::span bytes(reinterpret_cast<const uint8_t *>(pixels.data()), pixels.size() * sizeof(Color4B));
    RefPtr picture = makeRef<Image>();
    if (!picture->initWithRawData(bytes, width, height)) return nullptr;
    if (!flip) picture->getPyramid()->GetLevel(0)->FlipVertical();
    return picture;
}

bool RenderTexture::saveToFile(const std::string &filename, bool isRGBA, SaveCallback callback) {
    std::string lower = filename;
    for (char &letter : lower) letter = char(std::tolower(static_cast<unsigned char>(letter)));
    if (lower.find(".png") != lower.npos) return saveToFile(filename, Image::Format::PNG, isRGBA, std::move(callback));
    if (lower.find(".jpg") == lower.npos)
        logWithLevel(kLogDetail, "Only PNG and JPG format are supported now!");
    else if (isRGBA)
        logWithLevel(kLogDetail, "RGBA is not supported for JPG format.");
    return saveToFile(filename, Image::Format::JPG, false, std::move(callback));
}

bool RenderTexture::saveToFile(const std::string &filename, Image::Format format, bool isRGBA, SaveCallback callback) {
    if (!_renderTarget || (format != Image::Format::PNG && format != Image::Format::JPG)) return false;
    if (isRGBA && format == Image::Format::JPG) logWithLevel(kLogDetail, "RGBA is not supported for JPG format");
    const RefPtr saving = makeRef<Saving>(*this, FileUtils::getInstance()->getWritablePath() + filename, format,
                                          isRGBA && format == Image::Format::PNG, std::move(callback));
    Director &director = *Director::getInstance();
    director.keepUntilDrawn(saving);
    director.getRenderer()->addCommand(&saving->command);
    return true;
}

} // namespace cocos2d
