#include "uikit/ui/Widget.h"

#include "uikit/clip/ClipCommands.h"
#include "uikit/event/EventDispatcher.h"
#include "uikit/event/EventTouch.h"

namespace cocos2d::ui {

Widget::Widget() {
    setAnchorPoint(Vec2::ANCHOR_MIDDLE);
    setCascadeColorEnabled(true);
    setCascadeOpacityEnabled(true);
}

Widget::~Widget() = default;

Widget *Widget::clone() const {
    auto *copy = static_cast<Widget *>(createCloneInstance());
    copy->copyProperties(*this);
    for (Node *child : getChildren())
        if (const auto *widget = dynamic_cast<Widget *>(child)) copy->addChild(widget->clone());
    return copy;
}

void Widget::copyProperties(const Node &source) {
    ProtectedNode::copyProperties(source);
    const auto &widget = static_cast<const Widget &>(source);
    ignoreContentAdaptWithSize(widget._ignoreSize);
    setContentSize(widget._customSize);
    setEnabled(widget._enabled);
    setSwallowTouches(widget._swallowTouches);
    setTouchEnabled(widget.isTouchEnabled());
    _propagateTouchEvents = widget._propagateTouchEvents;
    _touchCallback = widget._touchCallback;
}

// --- Size

void Widget::ignoreContentAdaptWithSize(bool ignore) {
    _ignoreSize = ignore;
    updateContentSize();
}

void Widget::setContentSize(const Size &size) {
    _customSize = size;
    updateContentSize();
}

void Widget::updateContentSize() {
    ProtectedNode::setContentSize(_ignoreSize ? getVirtualRendererSize() : _customSize);
    onSizeChanged();
}

// --- State

void Widget::setEnabled(bool enabled) {
    if (std::exchange(_enabled, enabled) == enabled) return;
    _highlighted &= enabled;
    onPressStateChanged();
}

void Widget::setHighlighted(bool highlighted) {
    if (std::exchange(_highlighted, highlighted) != highlighted) onPressStateChanged();
}

// It will not hear the end of a touch that holds it.
void Widget::onExit() {
    setHighlighted(false);
    ProtectedNode::onExit();
}

// --- Touches

void Widget::setTouchEnabled(bool enabled) {
    EventDispatcher &dispatcher = *EventDispatcher::getInstance();
    if (!enabled) {
        if (_touchListener) setHighlighted(false);
        return dispatcher.removeEventListener(std::exchange(_touchListener, nullptr));
    }
    if (_touchListener && _touchListener->isRegistered()) return;
    _touchListener = makeRef<EventListenerTouchOneByOne>();
    _touchListener->setSwallowTouches(_swallowTouches);
    _touchListener->setOnTouchBeganCallback([this](Touch *touch, Event *) { return onTouchBegan(touch); });
    _touchListener->setOnTouchMovedCallback([this](Touch *touch, Event *) { onTouchMoved(touch); });
    _touchListener->setOnTouchEndedCallback([this](Touch *touch, Event *) { onTouchEnded(touch); });
    _touchListener->setOnTouchCancelledCallback([this](Touch *touch, Event *) { onTouchCancelled(touch); });
    dispatcher.addEventListenerWithSceneGraphPriority(_touchListener, this);
}

void Widget::setSwallowTouches(bool swallow) {
    _swallowTouches = swallow;
    if (_touchListener) _touchListener->setSwallowTouches(swallow);
}

bool Widget::hitTest(const Vec2 &worldPoint) const {
    return !getContentSize().isEmpty() &&
           Rect(Vec2::ZERO, getContentSize()).containsPoint(convertToNodeSpace(worldPoint));
}

bool Widget::isReachable(const Vec2 &worldPoint) const {
    if (!hitTest(worldPoint)) return false;
    for (const Node *node = this; node; node = node->getParent()) {
        const auto *widget = dynamic_cast<const Widget *>(node);
        const auto *clip = dynamic_cast<const TouchClip *>(node);
        if (!node->isVisible() || (widget && !widget->_enabled) || (clip && clip->clipsAway(worldPoint))) return false;
    }
    return true;
}

bool Widget::onTouchBegan(Touch *touch) {
    if (!isReachable(touch->getLocation())) return false;
    _touchBeganPosition = touch->getLocation();
    setHighlighted(true);
    propagateTouchEvent(TouchEventType::BEGAN, touch);
    reportTouch(TouchEventType::BEGAN);
    return true;
}

void Widget::onTouchMoved(Touch *touch) {
    _touchMovePosition = touch->getLocation();
    setHighlighted(isReachable(_touchMovePosition));
    propagateTouchEvent(TouchEventType::MOVED, touch);
    reportTouch(TouchEventType::MOVED);
}

void Widget::onTouchEnded(Touch *touch) {
    _touchEndPosition = touch->getLocation();
    const bool inside = isReachable(_touchEndPosition); // first: those above may move it
    propagateTouchEvent(TouchEventType::ENDED, touch);
    const bool clicked = inside && _highlighted;
    setHighlighted(false);
    reportTouch(clicked ? TouchEventType::ENDED : TouchEventType::CANCELED);
}

void Widget::onTouchCancelled(Touch *touch) {
    propagateTouchEvent(TouchEventType::CANCELED, touch);
    setHighlighted(false);
    reportTouch(TouchEventType::CANCELED);
}

// A copy, for the callback may replace itself.
void Widget::reportTouch(TouchEventType type) {
    if (const TouchCallback callback = _touchCallback) callback(this, type);
}

Widget *Widget::getWidgetParent() const {
    for (Node *node = getParent(); node; node = node->getParent())
        if (auto *widget = dynamic_cast<Widget *>(node)) return widget;
    return nullptr;
}

void Widget::propagateTouchEvent(TouchEventType type, Touch *touch) {
    if (_propagateTouchEvents) Widget::interceptTouchEvent(type, this, touch);
}

void Widget::interceptTouchEvent(TouchEventType type, Widget *sender, Touch *touch) {
    if (const RefPtr parent = getWidgetParent()) parent->interceptTouchEvent(type, sender, touch);
}

} // namespace cocos2d::ui
