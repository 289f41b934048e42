#include "uikit/ui/Layout.h"

#include "uikit/node/LayerColor.h"
#include "uikit/shader/GLProgramState.h"
#include "uikit/ui/LayoutManagers.h"
#include "uikit/ui/Scale9Sprite.h"

#include <ranges>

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
    setDefaultProgram(GLProgram::SHADER_NAME_POSITION_COLOR);
}

Layout::~Layout() = default;

void Layout::copyProperties(const Node &source) {
    Widget::copyProperties(source);
    const auto &layout = static_cast<const Layout &>(source);
    setClippingEnabled(layout._clippingEnabled);
    _clippingType = layout._clippingType;
    _backGround = layout._backGround;
    setBackGroundColorType(layout.getBackGroundColorType());
    updateBackGround();
    setLayoutType(layout.getLayoutType());
}

void Layout::onSizeChanged() {
    updateBackGround();
    _layoutDirty = true;
}

// --- Positioning the children

void Layout::setLayoutType(Type type) {
    _layoutType = type;
    _layoutDirty = true;
}

void Layout::forceDoLayout() {
    requestDoLayout();
    doLayout();
}

void Layout::doLayout() {
    if (!std::exchange(_layoutDirty, false) || _layoutType == Type::ABSOLUTE) return;
    std::vector<Widget *> widgets;
    for (Node *child : getChildren())
        if (auto *widget = dynamic_cast<Widget *>(child)) widgets.push_back(widget);
    if (_layoutType == Type::VERTICAL) layOutDownwards(widgets, getContentSize());
    if (_layoutType == Type::HORIZONTAL) layOutRightwards(widgets, getContentSize());
    if (_layoutType == Type::RELATIVE) layOutRelative(widgets, getContentSize());
}

void Layout::onChildChanged() {
    _layoutDirty = true;
    if (_observer) _observer->onChildChanged();
}

void Layout::addChild(Node *child, int localZOrder, int tag) {
    Widget::addChild(child, localZOrder, tag);
    onChildChanged();
}

void Layout::removeChild(Node *child, bool cleanup) {
    if (!child || child->getParent() != this) return;
    const RefPtr self(this);
    if (_observer) _observer->onChildLeaving(child);
    Widget::removeChild(child, cleanup);
    onChildChanged();
}

// Starts from the back, because lists remove their last item fastest.
void Layout::removeAllChildren(bool cleanup) {
    const RefPtr self(this);
    const std::vector<RefPtr<Node>> children(getChildren().begin(), getChildren().end());
    for (Node *child : std::views::reverse(children)) removeChild(child, cleanup);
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

void Layout::onPicturesChanged() {
    if (_backGroundImage == _picture.get()) return;
    const RefPtr<Scale9Sprite> old = std::exchange(_backGroundImage, _picture.get());
    updateBackGround();
    if (_backGroundImage) addProtectedChild(_backGroundImage, kImageZOrder);
    removeProtectedChild(old);
}

void Layout::removeBackGroundImage() {
    _picture.clear();
    onPicturesChanged();
}

void Layout::setBackGroundImageScale9Enabled(bool enabled) {
    _backGround.scale9Enabled = enabled;
    updateBackGround();
}

void Layout::setBackGroundImageCapInsets(const Rect &insets) {
    _backGround.capInsets = insets;
    updateBackGround();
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

bool Layout::isClipped(const Vec2 &worldPoint) const {
    if (!_clippingEnabled) return false;
    if (_clippingType == ClippingType::STENCIL) return !Widget::hitTest(worldPoint);
    return !getNodeToWorldTransform().transformRect({Vec2::ZERO, getContentSize()}).containsPoint(worldPoint);
}

void Layout::visit(IRenderer *renderer, const Mat4 &parentTransform, uint32_t parentFlags) {
    if (!isVisible()) return;
    doLayout();
    const uint32_t flags = processParentFlags(parentTransform, parentFlags);
    if (!_clippingEnabled) return visitContents(renderer, flags);
    const bool byStencil = _clippingType == ClippingType::STENCIL && StencilCommands::isLayerFree(*renderer);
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
