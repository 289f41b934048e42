#include "engine/zidaruz/script/Class.h"
#include "engine/zidaruz/script/Shown.h"
#include "uikit/ui/Layout.h"
#include "uikit/ui/LayoutParameter.h"
#include "uikit/ui/Scale9Sprite.h"

namespace kivo::zidaruz {

using namespace cocos2d;
using namespace cocos2d::ui;

namespace {

using Name = const std::string &;

// Rectangles are ignored if there is a file name.
constexpr Methods<Scale9Sprite> kScale9Sprite = {
    Static<"create", Pick<>(&Scale9Sprite::create), Shown<Pick<Name>(&Scale9Sprite::create)>,
           Shown<[](Name file, const Rect &) { return Scale9Sprite::create(file); }>,
           Shown<[](const Rect &, Name file) { return Scale9Sprite::create(file); }>,
           Shown<[](Name file, const Rect &, const Rect &) { return Scale9Sprite::create(file); }>>,
    Static<"createWithSpriteFrame", [](SpriteFrame *frame) { return Scale9Sprite::createWithSpriteFrame(frame); },
           &Scale9Sprite::createWithSpriteFrame>,
    Static<"createWithSpriteFrameName", Shown<[](Name name) { return Scale9Sprite::createWithSpriteFrameName(name); }>,
           Shown<&Scale9Sprite::createWithSpriteFrameName>>,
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

Fields GetSides(Margin &m) { return {{"left", m.left}, {"top", m.top}, {"right", m.right}, {"bottom", m.bottom}}; }

constexpr Methods<LayoutParameter> kParameter = {
    Method<"clone", &LayoutParameter::clone>,
    Method<"setMargin", &LayoutParameter::setMargin>,
    Method<"getMargin", &LayoutParameter::getMargin>,
};

constexpr Methods<LinearLayoutParameter> kLinearParameter = {
    Static<"create", &LinearLayoutParameter::create>,
    Method<"setGravity", &LinearLayoutParameter::setGravity>,
    Method<"getGravity", &LinearLayoutParameter::getGravity>,
};

constexpr Methods<RelativeLayoutParameter> kRelativeParameter = {
    Static<"create", &RelativeLayoutParameter::create>,
    Method<"setAlign", &RelativeLayoutParameter::setAlign>,
    Method<"getAlign", &RelativeLayoutParameter::getAlign>,
    Method<"setRelativeName", &RelativeLayoutParameter::setRelativeName>,
    Method<"getRelativeName", &RelativeLayoutParameter::getRelativeName>,
    Method<"setRelativeToWidgetName", &RelativeLayoutParameter::setRelativeToWidgetName>,
    Method<"getRelativeToWidgetName", &RelativeLayoutParameter::getRelativeToWidgetName>,
};

constexpr Methods<Widget> kWidget = {
    Static<"create", &Widget::create>,
    Method<"ignoreContentAdaptWithSize", &Widget::ignoreContentAdaptWithSize>,
    Method<"isIgnoreContentAdaptWithSize", &Widget::isIgnoreContentAdaptWithSize>,
    Method<"getCustomSize", &Widget::getCustomSize>,
    Method<"getVirtualRendererSize", &Widget::getVirtualRendererSize>,
    Method<"setLayoutParameter", &Widget::setLayoutParameter>,
    Method<"getLayoutParameter", &Widget::getLayoutParameter>,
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
    Method<"addGenericEventListener", &Widget::addGenericEventListener>,
    Method<"setCallbackName", &Widget::setCallbackName>,
    Method<"getCallbackName", &Widget::getCallbackName>,
    Method<"hitTest", &Widget::hitTest>,
    Method<"getTouchBeganPosition", &Widget::getTouchBeganPosition>,
    Method<"getTouchMovePosition", &Widget::getTouchMovePosition>,
    Method<"getTouchEndPosition", &Widget::getTouchEndPosition>,
    Method<"getWidgetParent", &Widget::getWidgetParent>,
};

// Loads the picture immediately or later, depending on the layout loader's setting.
void RequestBackGround(Layout &self, Name name, Widget::TextureResType kind) { self.requestPicture(0, name, kind); }

constexpr Methods<Layout> kLayout = {
    Static<"create", &Layout::create>,
    Method<"setLayoutType", &Layout::setLayoutType>,
    Method<"getLayoutType", &Layout::getLayoutType>,
    Method<"requestDoLayout", &Layout::requestDoLayout>,
    Method<"forceDoLayout", &Layout::forceDoLayout>,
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
    Method<"setBackGroundImage", Defaults<&RequestBackGround, Widget::TextureResType::LOCAL>>,
    Method<"removeBackGroundImage", &Layout::removeBackGroundImage>,
    Method<"setBackGroundImageScale9Enabled", &Layout::setBackGroundImageScale9Enabled>,
    Method<"isBackGroundImageScale9Enabled", &Layout::isBackGroundImageScale9Enabled>,
    Method<"setBackGroundImageCapInsets", &Layout::setBackGroundImageCapInsets>,
    Method<"getBackGroundImageCapInsets", &Layout::getBackGroundImageCapInsets>,
    Method<"getBackGroundImageTextureSize", &Layout::getBackGroundImageTextureSize>,
};

constexpr Methods<HBox> kHBox = {Static<"create", &HBox::create>};
constexpr Methods<VBox> kVBox = {Static<"create", &VBox::create>};
constexpr Methods<RelativeBox> kRelativeBox = {Static<"create", &RelativeBox::create>};

} // namespace

void BindPanels() {
    BindValue<Margin>(kWidgets, "Margin", GetSides);
    BindClass<LayoutParameter, Ref>(kWidgets, "LayoutParameter", kParameter);
    BindClass<LinearLayoutParameter, LayoutParameter>(kWidgets, "LinearLayoutParameter", kLinearParameter);
    BindEnum<LinearLayoutParameter::LinearGravity>();
    BindClass<RelativeLayoutParameter, LayoutParameter>(kWidgets, "RelativeLayoutParameter", kRelativeParameter);
    BindEnum<RelativeLayoutParameter::RelativeAlign>();

    BindClass<Scale9Sprite, Node>(kWidgets, "Scale9Sprite", kScale9Sprite);
    BindClass<Widget, ProtectedNode>(kWidgets, "Widget", kWidget);
    BindEnum<Widget::TouchEventType>();
    BindEnum<Widget::TextureResType>();
    BindClass<Layout, Widget>(kWidgets, "Layout", kLayout);
    BindEnum<Layout::ClippingType>();
    BindEnum<Layout::BackGroundColorType>();
    BindEnum<Layout::Type>();
    BindClass<HBox, Layout>(kWidgets, "HBox", kHBox);
    BindClass<VBox, Layout>(kWidgets, "VBox", kVBox);
    BindClass<RelativeBox, Layout>(kWidgets, "RelativeBox", kRelativeBox);
}

} // namespace kivo::zidaruz
