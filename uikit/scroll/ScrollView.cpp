#include "uikit/scroll/ScrollView.h"

#include "uikit/event/Touch.h"

// The content, the scroll step and the touches. Movement without a touch is in ScrollViewMotion.cpp.

namespace cocos2d::ui {

namespace {

constexpr float kDragThreshold = 5;     // points in the world; up to here, a touch on a widget is not a drag
constexpr float kBounceReach = 1 / 3.f; // fraction of the view

// A drag is no longer a click.
bool isDrag(const Touch &touch) { return touch.getLocation().distance(touch.getStartLocation()) > kDragThreshold; }

// NaN becomes `high`.
float limit(float value, float low, float high) { return value < high ? std::min(std::max(value, low), high) : high; }

} // namespace

ScrollView::ScrollView() : _inner(Layout::create()) {
    addProtectedChild(_inner, 1);
    Layout::setClippingEnabled(true);
    Widget::setTouchEnabled(true);
}

ScrollView::~ScrollView() = default;

// Copies the listener last, so that it is not called for these changes.
void ScrollView::copyProperties(const Node &source) {
    const auto &view = static_cast<const ScrollView &>(source);
    setDirection(view._direction);
    Layout::copyProperties(source);
    setInnerContainerSize(view._wantedInnerSize);
    _bounceEnabled = view._bounceEnabled;
    _inertiaScrollEnabled = view._inertiaScrollEnabled;
    _scrollListener = view._scrollListener;
}

// Calls a copy, because the listener may replace itself.
void ScrollView::reportScroll(EventType event) {
    if (const EventCallback listener = _scrollListener) listener(this, int(event));
}

// --- The content

void ScrollView::setInnerContainerSize(const Size &size) {
    const RefPtr self(this);
    const Size view = getContentSize();
    const float oldHeight = _inner->getContentSize().height;
    _wantedInnerSize = size;
    _inner->setContentSize({std::max(view.width, size.width), std::max(view.height, size.height)});

    const Vec2 offset{0, oldHeight - _inner->getContentSize().height};
    if (_scrollAnimation) _scrollAnimation->from += offset, _scrollAnimation->to += offset;
    if (!scrollsDown()) _inner->setPosition(_inner->getPosition() + offset);
    ScrollView::scrollChildren(offset.x, offset.y); // not the override: a circle list must not wrap items here
    _inner->setPosition(clampPosition(_inner->getPosition()));
    _bounce.reset();
}

const Size &ScrollView::getInnerContainerSize() {
    doLayout();
    return _inner->getContentSize();
}

void ScrollView::onSizeChanged() {
    Layout::onSizeChanged();
    const Size view = getContentSize();
    if (view == _viewSize) return;
    const float hiddenAbove = _inner->getPositionY() + _inner->getContentSize().height - _viewSize.height;
    _viewSize = view;
    _inner->setContentSize(
        {std::max(view.width, _wantedInnerSize.width), std::max(view.height, _wantedInnerSize.height)});
    const float y = getLowestPosition().y + (std::isfinite(hiddenAbove) ? hiddenAbove : 0);
    _inner->setPosition(clampPosition({_inner->getPositionX(), y}));
    requestDoLayout();
}

// --- Positions

Vec2 ScrollView::getLowestPosition() const {
    const Size view = getContentSize(), inner = _inner->getContentSize();
    return {view.width - inner.width, view.height - inner.height};
}

Vec2 ScrollView::clampPosition(const Vec2 &position) const {
    const Vec2 lowest = getLowestPosition();
    return {limit(position.x, lowest.x, 0), limit(position.y, lowest.y, 0)};
}

Vec2 ScrollView::maskByDirection(const Vec2 &offset) const {
    return {scrollsAcross() ? offset.x : 0, scrollsDown() ? offset.y : 0};
}

Vec2 ScrollView::maskByShare(const Vec2 &offset) const {
    return _share ? Vec2{offset.x * _share->x, offset.y * _share->y} : offset;
}

Vec2 ScrollView::getPositionAt(const Percent &percent) {
    doLayout();
    const Vec2 lowest = getLowestPosition(), now = _inner->getPosition();
    return {percent.x && scrollsAcross() ? lowest.x * (limit(*percent.x, 0, 100) / 100) : now.x,
            percent.y && scrollsDown() ? lowest.y * (1 - limit(*percent.y, 0, 100) / 100) : now.y};
}

void ScrollView::jumpToPercent(const Percent &percent) {
    const RefPtr self(this);
    jumpToDestination(getPositionAt(percent));
}

void ScrollView::scrollToPercent(const Percent &percent, float seconds, bool attenuated) {
    const RefPtr self(this);
    scrollToDestination(getPositionAt(percent), seconds, attenuated);
}

void ScrollView::jumpToDestination(const Vec2 &position) {
    stopMoving();
    _inner->setPosition(clampPosition(position));
}

void ScrollView::shiftInnerContainer(const Vec2 &offset) {
    _inner->setPosition(_inner->getPosition() + offset);
    if (_scrollAnimation) _scrollAnimation->from += offset, _scrollAnimation->to += offset;
}

// --- The scroll step

bool ScrollView::scrollChildren(float dx, float dy) {
    const RefPtr self(this);
    const uint32_t motion = _motionCount;
    reportScroll(EventType::SCROLLING);
    if (motion != _motionCount) return true; // the listener has sent the content elsewhere

    const Vec2 offset = maskByDirection({dx, dy}), lowest = getLowestPosition();
    const Size reach = _bounceEnabled ? getContentSize() * kBounceReach : Size::ZERO;
    Vec2 position = _inner->getPosition() + offset;
    const bool atTop = offset.y < 0 && position.y <= lowest.y - reach.height;
    const bool atBottom = offset.y > 0 && position.y >= reach.height;
    const bool atLeft = offset.x > 0 && position.x >= reach.width;
    const bool atRight = offset.x < 0 && position.x <= lowest.x - reach.width;
    if (atTop || atBottom) position.y = atTop ? lowest.y - reach.height : reach.height;
    if (atLeft || atRight) position.x = atLeft ? reach.width : lowest.x - reach.width;
    if (std::isfinite(position.x) && std::isfinite(position.y)) _inner->setPosition(position);

    if (atTop || atBottom) reportScroll(atTop ? EventType::SCROLL_TO_TOP : EventType::SCROLL_TO_BOTTOM);
    if (atLeft || atRight) reportScroll(atLeft ? EventType::SCROLL_TO_LEFT : EventType::SCROLL_TO_RIGHT);
    return !(atTop || atBottom || atLeft || atRight);
}

// --- Touches

bool ScrollView::onTouchBegan(Touch *touch, Event *event) {
    if (!Layout::onTouchBegan(touch, event)) return false;
    handlePressLogic(touch);
    return true;
}

void ScrollView::onTouchMoved(Touch *touch, Event *event) {
    Layout::onTouchMoved(touch, event);
    handleMoveLogic(touch);
}

void ScrollView::onTouchEnded(Touch *touch, Event *event) {
    Layout::onTouchEnded(touch, event);
    handleReleaseLogic(touch);
}

void ScrollView::onTouchCancelled(Touch *touch, Event *event) {
    Layout::onTouchCancelled(touch, event);
    handleReleaseLogic(touch);
}

// A drag is still a drag if it comes back to where it began, and if the view has released the touch. A touch that stops
// a glide is a drag from the start.
void ScrollView::interceptTouchEvent(TouchEventType type, Widget *sender, Touch *touch) {
    if (type == TouchEventType::BEGAN && isTouchEnabled()) handlePressLogic(touch);
    if (type == TouchEventType::BEGAN && touch == _dragger) _dragger = nullptr;
    if (touch == _touch && _stopsGlide) _dragger = touch;
    if (touch == _touch && type == TouchEventType::MOVED && (touch == _dragger || isDrag(*touch))) {
        if (!_share) shareTouch(*touch, sender);
        _dragger = touch;
    }
    if (touch == _dragger) {
        sender->setHighlighted(false);
        if (type == TouchEventType::MOVED) handleMoveLogic(touch);
    }
    if (type == TouchEventType::ENDED || type == TouchEventType::CANCELED) handleReleaseLogic(touch);
    Layout::interceptTouchEvent(type, sender, touch);
}

// Also for a second widget at the same position, if the first has let the touch through.
bool ScrollView::keepsTouch(const Touch &touch) const {
    return (isFlung() || (_stopsGlide && _touch == &touch)) && isTouchEnabled() && isReachable(touch);
}

// If several views inside each other scroll along an axis, only one of them follows the touch there, until the touch
// ends.
void ScrollView::shareTouch(const Touch &touch, Widget *sender) {
    std::vector<ScrollView *> views; // from the innermost out
    for (Widget *widget = sender; widget; widget = widget->getWidgetParent())
        if (auto *view = dynamic_cast<ScrollView *>(widget); view && view->_touch == &touch && view->isDraggable())
            views.push_back(view);
    if (views.empty()) return;
    for (ScrollView *view : views) view->_share = {1, 1};
    for (float Vec2::*const axis : {&Vec2::x, &Vec2::y}) {
        const auto getClaim = [&](const ScrollView *view) { return view->getClaim(touch, axis); };
        const ScrollView *follower = *std::ranges::max_element(views, {}, getClaim);
        for (ScrollView *view : views)
            if (view != follower && view->scrollsAlong(axis)) (*view->_share).*axis = 0;
    }
}

ScrollView::Claim ScrollView::getClaim(const Touch &touch, float Vec2::*axis) const {
    if (!scrollsAlong(axis)) return Claim::NONE;
    if (_stopsGlide) return Claim::WAS_GLIDING;
    if (canScroll(getTouchOffset(touch).*axis, axis)) return Claim::CAN_SCROLL;
    return _bounceEnabled ? Claim::BOUNCES : Claim::SCROLLS;
}

bool ScrollView::canScroll(float offset, float Vec2::*axis) const {
    const float position = _inner->getPosition().*axis;
    return (offset >= 0 && position < -kAtEdge) || (offset <= 0 && position > getLowestPosition().*axis + kAtEdge);
}

Vec2 ScrollView::getTouchOffset(const Touch &touch) const {
    return convertToNodeSpace(touch.getLocation()) - convertToNodeSpace(touch.getStartLocation());
}

void ScrollView::handlePressLogic(Touch *touch) {
    if (!isRunning() || (_touch && !isTouchLost())) return;
    _stopsGlide = isFlung();
    stopMoving();
    _touch = touch;
    _share.reset();
    _lastTouchPosition = touch->getLocation();
    _slidTime = _restTime = _lastFrameInterval = 0;
    _movesInFrame = false;
    _recentMoveOffset = Vec2::ZERO;
}

// Several widgets may report the same move, if they do not swallow their touches.
void ScrollView::handleMoveLogic(Touch *touch) {
    if (touch != _touch || !isDraggable() ||
        std::exchange(_lastTouchPosition, touch->getLocation()) == touch->getLocation())
        return;
    const Vec2 delta =
        maskByShare(convertToNodeSpace(touch->getLocation()) - convertToNodeSpace(touch->getPreviousLocation()));
    if (delta == Vec2::ZERO) return; // the touch moves another view
    _recentMoveOffset += delta;
    _restTime = 0;
    _movesInFrame = true;
    const Vec2 offset = maskByDirection(delta);
    if (_direction != Direction::NONE) scrollChildren(offset.x, offset.y);
}

void ScrollView::handleReleaseLogic(Touch *touch) {
    if (touch != _touch) return;
    const RefPtr self(this);
    _dragged = maskByShare(getTouchOffset(*touch));
    // Even a click causes a short glide. This must not count as thrown, because the next click would only stop it.
    const bool wasDragged = isDrag(*touch) && maskByDirection(_dragged).length() > kDragThreshold;
    _touch = nullptr;
    endRecordSlidAction();
    _wasDragged = wasDragged;
    _recentMoveOffset = Vec2::ZERO;
}

// The view is not notified if a touch is dropped, or if the touched widget has left the scene. Then only the view still
// references the touch. A touch on a widget also goes on when the view can no longer be dragged, so this is checked,
// too.
bool ScrollView::isTouchLost() const { return _touch && (_touch->getReferenceCount() == 1 || !isDraggable()); }

// Ends a movement that a drag has started, so that the content is at rest when the view comes back. Scrolling that the
// game has started continues.
void ScrollView::onEnter() {
    if (std::exchange(_touch, nullptr) || isFlung()) {
        const std::optional<ScrollAnimation> travel = _scrollAnimation;
        jumpToDestination(travel ? travel->to : _inner->getPosition());
        if (!travel) snapToPixel();
    }
    scheduleUpdate();
    Layout::onEnter();
}

} // namespace cocos2d::ui
