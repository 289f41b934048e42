#include "uikit/ui/Layout.h"

#include "uikit/node/LayerColor.h"
#include "uikit/shader/GLProgramState.h"
#include "uikit/ui/Scale9Sprite.h"

namespace cocos2d::ui {

namespace {

constexpr int kColorZOrder = -2, kImageZOrder = -1;

} // namespace

struct Layout::Stencil {
    StencilCommands commands;
    const RefPtr<GLProgramState> state =
        GLProgramState::getOrCreateWithGLProgramName(GLProgram::SHADER_NAME_POSITION_COLOR_NO_MVP);
    V3F_C4B_T2F_Quad area;
    QuadCommand areaCommand;
};

Layout::Layout() {
    setAnchorPoint(Vec2::ZERO);
    Widget::ignoreContentAdaptWithSize(false);
    setDefaultProgram(GLProgram::SHADER_NAME_POSITION_COLOR); // which clears a layer of the stencil buffer
}

Layout::~Layout() = default;

void Layout::copyProperties(const Node &source) {
    Widget::copyProperties(source);
    const auto &layout = static_cast<const Layout &>(source);
    setClippingEnabled(layout._clippingEnabled);
    _clippingType = layout._clippingType;
    _backGround = layout._backGround;
    setBackGroundColorType(layout.getBackGroundColorType());
    setBackGroundImage(layout._backGround.imageName, layout._backGround.imageType);
}

// --- The background

void Layout::setBackGroundColorType(BackGroundColorType type) {
    if (type == getBackGroundColorType()) return;
    if (type != BackGroundColorType::SOLID) return removeProtectedChild(std::exchange(_colorRender, nullptr));
    _colorRender = LayerColor::create();
    updateBackGround();
    addProtectedChild(_colorRender, kColorZOrder);
}

Layout::BackGroundColorType Layout::getBackGroundColorType() const {
    return _colorRender ? BackGroundColorType::SOLID : BackGroundColorType::NONE;
}

void Layout::setBackGroundColor(const Color3B &color) {
    _backGround.color = color;
    updateBackGround();
}

void Layout::setBackGroundColorOpacity(uint8_t opacity) {
    _backGround.opacity = opacity;
    updateBackGround();
}

void Layout::setBackGroundImage(const std::string &name, TextureResType type) {
    if (name.empty()) return;
    Scale9Sprite *image =
        type == TextureResType::LOCAL ? Scale9Sprite::create(name) : Scale9Sprite::createWithSpriteFrameName(name);
    removeBackGroundImage();
    if (!image) return;
    _backGround.imageName = name;
    _backGround.imageType = type;
    _backGroundImage = image;
    updateBackGround();
    addProtectedChild(image, kImageZOrder);
}

void Layout::removeBackGroundImage() {
    _backGround.imageName.clear();
    removeProtectedChild(std::exchange(_backGroundImage, nullptr));
}

void Layout::setBackGroundImageScale9Enabled(bool enabled) {
    _backGround.scale9Enabled = enabled;
    updateBackGround();
}

void Layout::setBackGroundImageCapInsets(const Rect &insets) {
    _backGround.capInsets = insets;
    updateBackGround();
}

Size Layout::getBackGroundImageTextureSize() const {
    return _backGroundImage ? _backGroundImage->getOriginalSize() : Size::ZERO;
}

void Layout::updateBackGround() {
    const Size size = getContentSize();
    if (_colorRender) {
        _colorRender->setContentSize(size);
        _colorRender->setColor(_backGround.color);
        _colorRender->setOpacity(_backGround.opacity);
    }
    if (_backGroundImage) {
        _backGroundImage->setScale9Enabled(_backGround.scale9Enabled);
        _backGroundImage->setCapInsets(_backGround.capInsets);
        _backGroundImage->setContentSize(_backGround.scale9Enabled ? size : _backGroundImage->getOriginalSize());
        _backGroundImage->setPosition(size.width / 2, size.height / 2);
    }
}

// --- Clipping

bool Layout::clipsAway(const Vec2 &worldPoint) const {
    if (!_clippingEnabled) return false;
    if (_clippingType == ClippingType::STENCIL) return !Widget::hitTest(worldPoint);
    return !getNodeToWorldTransform().transformRect({Vec2::ZERO, getContentSize()}).containsPoint(worldPoint);
}

void Layout::visit(IRenderer *renderer, const Mat4 &parentTransform, uint32_t parentFlags) {
    if (!isVisible()) return;
    const uint32_t flags = processParentFlags(parentTransform, parentFlags);
    if (!_clippingEnabled) return visitContents(renderer, flags);
    const bool byStencil = _clippingType == ClippingType::STENCIL && StencilCommands::isLayerFree();
    byStencil ? stencilClippingVisit(*renderer, flags) : scissorClippingVisit(*renderer, flags);
}

void Layout::stencilClippingVisit(IRenderer &renderer, uint32_t flags) {
    if (!_stencil) _stencil = std::make_unique<Stencil>();
    auto &[commands, state, area, areaCommand] = *_stencil;
    commands.beginStencil(renderer, *this, false);
    area.setCorners({Vec2::ZERO, getContentSize()});
    areaCommand.init(getGlobalZOrder(), nullptr, state, BlendFunc::DISABLE, &area, 1, _modelViewTransform);
    renderer.addCommand(&areaCommand);
    commands.beginContents(renderer);
    visitContents(&renderer, flags);
    commands.end(renderer);
}

void Layout::scissorClippingVisit(IRenderer &renderer, uint32_t flags) {
    if (!_scissor) _scissor = std::make_unique<ScissorCommands>();
    _scissor->begin(renderer, getGlobalZOrder(), _modelViewTransform.transformRect({Vec2::ZERO, getContentSize()}));
    visitContents(&renderer, flags);
    _scissor->end(renderer);
}

} // namespace cocos2d::ui
