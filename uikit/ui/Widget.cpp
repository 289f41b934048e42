#include "uikit/ui/Widget.h"

#include "uikit/event/EventDispatcher.h"
#include "uikit/event/EventTouch.h"
#include "uikit/shader/GLProgram.h"
#include "uikit/ui/Layout.h"
#include "uikit/ui/LayoutParameter.h"
#include "uikit/ui/PictureQueue.h"

namespace cocos2d::ui {

Widget::Widget() {
    setDefaultProgram(GLProgram::SHADER_NAME_POSITION_TEXTURE_COLOR_NO_MVP);
    setAnchorPoint(Vec2::ANCHOR_MIDDLE);
    setCascadeColorEnabled(true);
    setCascadeOpacityEnabled(true);
}

Widget::~Widget() = default;

void Widget::copyProperties(const Node &source) {
    ProtectedNode::copyProperties(source);
    const auto &widget = static_cast<const Widget &>(source);
    ignoreContentAdaptWithSize(widget._ignoreSize);
    setContentSize(widget._customSize);
    copyPictures(const_cast<Widget &>(widget));
    setEnabled(widget._enabled);
    setSwallowTouches(widget._swallowTouches);
    setTouchEnabled(widget.isTouchEnabled());
    _propagateTouchEvents = widget._propagateTouchEvents;
    _callbackName = widget._callbackName;
    _touchCallback = widget._touchCallback;
    _genericCallback = widget._genericCallback;
    if (widget._layoutParameter) _layoutParameter = widget._layoutParameter->clone();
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
    const Size size = _ignoreSize ? getVirtualRendererSize() : getGivenSize();
    if (size != getContentSize()) notifyParentLayout();
    ProtectedNode::setContentSize(size);
    onSizeChanged();
}

void Widget::setLayoutParameter(LayoutParameter *parameter) {
    _layoutParameter = parameter;
    notifyParentLayout();
}

void Widget::notifyParentLayout() const {
    if (auto *layout = dynamic_cast<Layout *>(getParent())) layout->onChildChanged();
}

Rect Widget::getFootprint() const {
    const Size size{getContentSize().width * std::abs(getScaleX()), getContentSize().height * std::abs(getScaleY())};
    const Vec2 anchor = getAnchorPoint();
    const Vec2 before{getScaleX() < 0 ? 1 - anchor.x : anchor.x, getScaleY() < 0 ? 1 - anchor.y : anchor.y};
    return {getPosition() - Vec2{before.x * size.width, before.y * size.height}, size};
}

// --- Pictures

void Widget::loadPicture(size_t number, const std::string &name, TextureResType kind) {
    const std::span<PictureSlot> pictures = getPictures();
    if (name.empty() || number >= pictures.size()) return;
    pictures[number].load(name, kind);
    onPicturesChanged();
}

void Widget::loadPictureDeferred(size_t number, const std::string &name, TextureResType kind) {
    const std::span<PictureSlot> pictures = getPictures();
    if (name.empty() || number >= pictures.size() || pictures[number].isOf(name, kind)) return;
    if (!supportsDeferredTexture() || PictureSlot::isAvailable(name, kind)) return loadPicture(number, name, kind);
    pictures[number].defer(name, kind);
    PictureQueue::getInstance().add(this);
}

void Widget::requestPicture(size_t number, const std::string &name, TextureResType kind) {
    PictureQueue::getInstance().loadsImmediately() ? loadPicture(number, name, kind)
                                                   : loadPictureDeferred(number, name, kind);
}

void Widget::loadDeferredTexture() {
    for (PictureSlot &picture : getPictures()) picture.loadDeferred();
    onPicturesChanged();
}

// Pictures that the source shows are in memory, and do not have to wait.
void Widget::copyPictures(Widget &source) {
    const std::span<PictureSlot> pictures = getPictures(), originals = source.getPictures();
    for (size_t number = 0; number < pictures.size(); ++number) {
        PictureSlot &picture = pictures[number];
        picture.copy(originals[number]);
        if (PictureQueue::getInstance().loadsImmediately() || picture.isDeferredNeedlessly()) picture.loadDeferred();
        if (picture.isWaiting()) PictureQueue::getInstance().add(this);
    }
    onPicturesChanged();
}

// --- State

// The widget will not be notified when the current touch ends.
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
    _touchListener->setOnTouchBeganCallback([this](Touch *touch, Event *event) { return onTouchBegan(touch, event); });
    _touchListener->setOnTouchMovedCallback([this](Touch *touch, Event *event) { onTouchMoved(touch, event); });
    _touchListener->setOnTouchEndedCallback([this](Touch *touch, Event *event) { onTouchEnded(touch, event); });
    _touchListener->setOnTouchCancelledCallback([this](Touch *touch, Event *event) { onTouchCancelled(touch, event); });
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

bool Widget::isOpen() const {
    for (const Node *node = this; node; node = node->getParent()) {
        const auto *widget = dynamic_cast<const Widget *>(node);
        if (!node->isVisible() || (widget && !widget->_enabled)) return false;
    }
    return true;
}

bool Widget::isOpenAt(const Vec2 &worldPoint) const {
    for (const Node *node = this; node; node = node->getParent())
        if (const auto *clip = dynamic_cast<const TouchClip *>(node); clip && clip->isClipped(worldPoint)) return false;
    return isOpen();
}

bool Widget::isReachable(const Touch &touch) const { return hitTest(touch.getMiddle()) && isOpenAt(touch.getMiddle()); }

bool Widget::isTakenByAncestor(const Touch &touch) const {
    for (const Widget *above = getWidgetParent(); above; above = above->getWidgetParent())
        if (above->keepsTouch(touch)) return true;
    return false;
}

bool Widget::onTouchBegan(Touch *touch, Event *) {
    if (!isReachable(*touch) || (!_propagateTouchEvents && isTakenByAncestor(*touch))) return false;
    _touchBeganPosition = touch->getLocation();
    setHighlighted(true);
    propagateTouchEvent(TouchEventType::BEGAN, touch);
    reportTouch(TouchEventType::BEGAN);
    return true;
}

void Widget::onTouchMoved(Touch *touch, Event *) {
    _touchMovePosition = touch->getLocation();
    setHighlighted(isReachable(*touch));
    propagateTouchEvent(TouchEventType::MOVED, touch);
    reportTouch(TouchEventType::MOVED);
}

void Widget::onTouchEnded(Touch *touch, Event *) {
    _touchEndPosition = touch->getLocation();
    _highlighted &= isReachable(*touch); // first, because the widgets above may move this one
    propagateTouchEvent(TouchEventType::ENDED, touch);
    const bool clicked = isHighlighted();
    setHighlighted(false);
    reportTouch(clicked ? TouchEventType::ENDED : TouchEventType::CANCELED);
}

void Widget::onTouchCancelled(Touch *touch, Event *) {
    propagateTouchEvent(TouchEventType::CANCELED, touch);
    setHighlighted(false);
    reportTouch(TouchEventType::CANCELED);
}

// Calls a copy, because the callback may replace itself.
void Widget::reportTouch(TouchEventType type) {
    if (const TouchCallback callback = _touchCallback) callback(this, type);
    if (type == TouchEventType::ENDED && !_callbackName.empty())
        EventDispatcher::getInstance()->dispatchCustomEvent(std::string(_callbackName), this);
}

void Widget::reportEvent(EventCallback listener, int number) {
    const RefPtr self(this);
    if (listener) listener(this, number);
    if (const EventCallback generic = _genericCallback) generic(this, number);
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
