#include "engine/zidaruz/script/Class.h"
#include "uikit/ui/Layout.h"
#include "uikit/ui/Scale9Sprite.h"

namespace kivo::zidaruz {

using namespace cocos2d;
using ui::Layout, ui::Scale9Sprite, ui::Widget;

namespace {

using Name = const std::string &;

// Rectangles that come with a file are not used.
constexpr Methods<Scale9Sprite> kScale9Sprite = {
    Static<"create", Pick<>(&Scale9Sprite::create), Pick<Name>(&Scale9Sprite::create),
           [](Name file, const Rect &) { return Scale9Sprite::create(file); },
           [](const Rect &, Name file) { return Scale9Sprite::create(file); },
           [](Name file, const Rect &, const Rect &) { return Scale9Sprite::create(file); }>,
    Static<"createWithSpriteFrame", [](SpriteFrame *frame) { return Scale9Sprite::createWithSpriteFrame(frame); },
           &Scale9Sprite::createWithSpriteFrame>,
    Static<"createWithSpriteFrameName", [](Name name) { return Scale9Sprite::createWithSpriteFrameName(name); },
           &Scale9Sprite::createWithSpriteFrameName>,
    Method<"initWithFile", [](Scale9Sprite &self, Name file) { return self.initWithFile(file); },
           &Scale9Sprite::initWithFile>,
    Method<"initWithSpriteFrame",
           [](Scale9Sprite &self, SpriteFrame *frame) { return self.initWithSpriteFrame(frame); },
           &Scale9Sprite::initWithSpriteFrame>,
    Method<"setCapInsets", &Scale9Sprite::setCapInsets>,
    Method<"getCapInsets", &Scale9Sprite::getCapInsets>,
    Method<"setScale9Enabled", &Scale9Sprite::setScale9Enabled>,
    Method<"isScale9Enabled", &Scale9Sprite::isScale9Enabled>,
    Method<"getOriginalSize", &Scale9Sprite::getOriginalSize>,
    Method<"getSprite", &Scale9Sprite::getSprite>,
    Method<"setPreferredSize", &Scale9Sprite::setContentSize>,
    Method<"getPreferredSize", &Scale9Sprite::getContentSize>,
};

constexpr Methods<Widget> kWidget = {
    Static<"create", &Widget::create>,
    Method<"ignoreContentAdaptWithSize", &Widget::ignoreContentAdaptWithSize>,
    Method<"isIgnoreContentAdaptWithSize", &Widget::isIgnoreContentAdaptWithSize>,
    Method<"getCustomSize", &Widget::getCustomSize>,
    Method<"getVirtualRendererSize", &Widget::getVirtualRendererSize>,
    Method<"setEnabled", &Widget::setEnabled>,
    Method<"isEnabled", &Widget::isEnabled>,
    Method<"setHighlighted", &Widget::setHighlighted>,
    Method<"isHighlighted", &Widget::isHighlighted>,
    Method<"setTouchEnabled", &Widget::setTouchEnabled>,
    Method<"isTouchEnabled", &Widget::isTouchEnabled>,
    Method<"setSwallowTouches", &Widget::setSwallowTouches>,
    Method<"isSwallowTouches", &Widget::isSwallowTouches>,
    Method<"setPropagateTouchEvents", &Widget::setPropagateTouchEvents>,
    Method<"isPropagateTouchEvents", &Widget::isPropagateTouchEvents>,
    Method<"addTouchEventListener", &Widget::addTouchEventListener>,
    Method<"hitTest", &Widget::hitTest>,
    Method<"getTouchBeganPosition", &Widget::getTouchBeganPosition>,
    Method<"getTouchMovePosition", &Widget::getTouchMovePosition>,
    Method<"getTouchEndPosition", &Widget::getTouchEndPosition>,
    Method<"getWidgetParent", &Widget::getWidgetParent>,
};

constexpr Methods<Layout> kLayout = {
    Static<"create", &Layout::create>,
    Method<"setClippingEnabled", &Layout::setClippingEnabled>,
    Method<"isClippingEnabled", &Layout::isClippingEnabled>,
    Method<"setClippingType", &Layout::setClippingType>,
    Method<"getClippingType", &Layout::getClippingType>,
    Method<"setBackGroundColorType", &Layout::setBackGroundColorType>,
    Method<"getBackGroundColorType", &Layout::getBackGroundColorType>,
    Method<"setBackGroundColor", &Layout::setBackGroundColor>,
    Method<"getBackGroundColor", &Layout::getBackGroundColor>,
    Method<"setBackGroundColorOpacity", &Layout::setBackGroundColorOpacity>,
    Method<"getBackGroundColorOpacity", &Layout::getBackGroundColorOpacity>,
    Method<"setBackGroundImage", Defaults<&Layout::setBackGroundImage, Widget::TextureResType::LOCAL>>,
    Method<"removeBackGroundImage", &Layout::removeBackGroundImage>,
    Method<"setBackGroundImageScale9Enabled", &Layout::setBackGroundImageScale9Enabled>,
    Method<"isBackGroundImageScale9Enabled", &Layout::isBackGroundImageScale9Enabled>,
    Method<"setBackGroundImageCapInsets", &Layout::setBackGroundImageCapInsets>,
    Method<"getBackGroundImageCapInsets", &Layout::getBackGroundImageCapInsets>,
    Method<"getBackGroundImageTextureSize", &Layout::getBackGroundImageTextureSize>,
};

} // namespace

void BindPanels() {
    BindClass<Scale9Sprite, Node>(kWidgets, "Scale9Sprite", kScale9Sprite);
    BindClass<Widget, ProtectedNode>(kWidgets, "Widget", kWidget);
    BindEnum<Widget::TouchEventType>();
    BindEnum<Widget::TextureResType>();
    BindClass<Layout, Widget>(kWidgets, "Layout", kLayout);
    BindEnum<Layout::ClippingType>();
    BindEnum<Layout::BackGroundColorType>();
}

} // namespace kivo::zidaruz
