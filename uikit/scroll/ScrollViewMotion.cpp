#include "uikit/action/Action.h"
#include "uikit/base/Director.h"
#include "uikit/event/Touch.h"
#include "uikit/scroll/ScrollView.h"

// How a scroll view moves without a touch: to a destination, on after a drag, and back from beyond an edge.

namespace cocos2d::ui {

namespace {

constexpr float kMinSlideTime = 0.016f; // seconds; a shorter touch has no speed
constexpr float kMaxRestTime = 0.1f;    // seconds; after holding the content still for longer, it stays
constexpr float kTopSpeed = 1000;       // points per second
constexpr float kPixelSlack = 1e-3f;    // tolerance for a position on a whole pixel, in pixels

// Returns the position closest to `position`, from `lowest` to 0, that is on a whole pixel. `origin` is the pixel of
// position 0, and `step` the number of pixels per point. Returns `position` if there is no such position.
float findPixel(float position, float lowest, float origin, float step) {
    const float pixel = origin + position * step;
    if (std::abs(pixel - std::round(pixel)) < kPixelSlack) return position;
    float best = INFINITY;
    for (const float whole : {std::floor(pixel), std::ceil(pixel)})
        if (const float rest = (whole - origin) / step;
            rest >= lowest && rest <= 0 && std::abs(rest - position) < std::abs(best - position))
            best = rest;
    return std::isfinite(best) ? best : position;
}

} // namespace

bool ScrollView::ScrollAnimation::isOver() const { return !(elapsed + kTimeSlack < seconds); }

// SLOWING begins at twice the average speed, which decreases evenly to 0. GENTLE begins and ends at rest.
Vec2 ScrollView::ScrollAnimation::advance(float interval) {
    elapsed += interval;
    if (isOver()) return to;
    const double time = elapsed / seconds;
    const double progress = easing == Easing::LINEAR     ? time
                            : easing == Easing::EASE_OUT ? time * (2 - time)
                                                         : time * time * (3 - 2 * time);
    return from + (to - from) * float(progress);
}

// --- Start and stop

void ScrollView::stopMoving() {
    _scrollAnimation.reset();
    _glide.reset();
    _bounce.reset();
    ++_motionCount;
}

void ScrollView::scrollToDestination(const Vec2 &position, float seconds, bool attenuated) {
    stopMoving();
    _scrollAnimation = {_inner->getPosition(), position, seconds,
                        attenuated ? ScrollAnimation::Easing::EASE_OUT : ScrollAnimation::Easing::LINEAR};
    _wasDragged = false;
}

Vec2 ScrollView::getReleaseVelocity() const {
    return _slidTime > kMinSlideTime ? maskByDirection(_dragged) / _slidTime : Vec2::ZERO;
}

void ScrollView::endRecordSlidAction() {
    const RefPtr self(this);
    if (checkNeedBounce()) return;
    if (_stopsGlide) snapToPixel();
    if (!_inertiaScrollEnabled || _slidTime <= kMinSlideTime || _restTime > kMaxRestTime) return;
    const Vec2 way = maskByDirection(_dragged);
    Vec2 direction = way.getNormalized();
    if (way == Vec2::ZERO && _direction != Direction::BOTH) direction = maskByDirection({1, 1});
    const float recent = _recentMoveOffset.length();
    const float speed = !_autoScrollSpeedLastAverage ? getReleaseVelocity().length()
                        : recent > 0                 ? recent / _lastFrameInterval
                                                     : 0;
    stopMoving();
    _glide = {direction, std::min(speed, kTopSpeed), _accelerationRelease};
    _slidTime = _lastFrameInterval = 0;
}

bool ScrollView::isFlung() const {
    return _wasDragged && (_glide || _bounce || (_scrollAnimation && _scrollAnimation->to != _inner->getPosition()));
}

Vec2 ScrollView::getPixelSize() const {
    const Vec2 scale = Director::getInstance()->getPixelsPerPoint();
    const Mat4 world = getNodeToWorldTransform();
    const auto getSize = [&](const float *axis) { return 1 / std::hypot(axis[0] * scale.x, axis[1] * scale.y); };
    return {getSize(world.m), getSize(world.m + 4)};
}

// Moves the content to a whole pixel of the window, because texts are sharp there.
void ScrollView::snapToPixel() {
    const Vec2 lowest = getLowestPosition(), scale = Director::getInstance()->getPixelsPerPoint();
    const Vec2 origin = convertToWorldSpace({0, 0}), step = convertToWorldSpace({1, 1}) - origin;
    Vec2 position = _inner->getPosition();
    if (scrollsAcross()) position.x = findPixel(position.x, lowest.x, origin.x * scale.x, step.x * scale.x);
    if (scrollsDown()) position.y = findPixel(position.y, lowest.y, origin.y * scale.y, step.y * scale.y);
    _inner->setPosition(position);
}

// Calls the listener last, because it may send the content elsewhere.
bool ScrollView::checkNeedBounce() {
    const Vec2 from = _inner->getPosition(), to = clampPosition(from);
    if (!_bounceEnabled || from == to) return false;
    if (_bounceScale > 0) _bounce = {from, to, 1.0 / _bounceScale, ScrollAnimation::Easing::EASE_IN_OUT};
    if (from.y != to.y) reportScroll(from.y > to.y ? EventType::SCROLL_TO_BOTTOM : EventType::SCROLL_TO_TOP);
    if (from.x != to.x) reportScroll(from.x > to.x ? EventType::SCROLL_TO_LEFT : EventType::SCROLL_TO_RIGHT);
    return true;
}

// --- Every frame

void ScrollView::update(float seconds) {
    if (isTouchLost()) handleReleaseLogic(_touch);
    if (_scrollAnimation) updateScrollAnimation(seconds);
    if (_glide) stepGlide(seconds);
    if (_bounce) stepBounce(seconds);
    if (!_touch) return;
    _lastFrameInterval = seconds;
    _slidTime += seconds;
    // These seconds passed before the frame's input, so they are no rest if the touch moved in this frame.
    if (!std::exchange(_movesInFrame, false)) _restTime += seconds;
    _recentMoveOffset = _recentMoveOffset / 2;
}

void ScrollView::updateScrollAnimation(float seconds) {
    const uint32_t motion = _motionCount;
    const Vec2 offset = _scrollAnimation->advance(seconds) - _inner->getPosition();
    const bool isFree = scrollChildren(offset.x, offset.y);
    if (motion == _motionCount && (!isFree || _scrollAnimation->isOver())) endAutoScroll();
}

// The content moves by whole pixels, as it does under a finger, so that it stays sharp.
void ScrollView::stepGlide(float seconds) {
    const uint32_t motion = _motionCount;
    const auto [direction, speed, acceleration, before, rest, shown] = *_glide;
    const Vec2 hidden = _inner->getPosition() == shown ? rest : Vec2::ZERO; // else it has been moved by something else
    const double after = _glide->elapsed += seconds;
    const Vec2 offset = direction * float((speed + acceleration * (before + after) / 2) * seconds);
    shiftInnerContainer(hidden);
    const bool goesOn = speed + acceleration * after > 0 && scrollChildren(offset.x, offset.y);
    if (motion != _motionCount) return;
    if (goesOn) {
        const Vec2 displacement = hidden + offset, pixel = getPixelSize();
        _glide->hidden = {std::remainder(displacement.x, pixel.x), std::remainder(displacement.y, pixel.y)};
        shiftInnerContainer(-_glide->hidden);
        _glide->shown = _inner->getPosition();
        return;
    }
    if (speed > 0) snapToPixel();
    endAutoScroll();
}

void ScrollView::endAutoScroll() {
    stopMoving();
    checkNeedBounce();
}

void ScrollView::stepBounce(float seconds) {
    _inner->setPosition(_bounce->advance(seconds));
    if (!_bounce->isOver()) return;
    _bounce.reset();
    snapToPixel();
}

} // namespace cocos2d::ui
