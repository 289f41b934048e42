#include "uikit/ui/Slider.h"

#include "uikit/base/Director.h"
#include "uikit/ui/Scale9Sprite.h"

namespace cocos2d::ui {

Slider::Slider() {
    Widget::setTouchEnabled(true);
    setPropagateTouchEvents(false);
}

void Slider::copyProperties(const Node &source) {
    const auto &slider = static_cast<const Slider &>(source);
    _percent = slider._percent;
    _listener = slider._listener;
    PictureWidget::copyProperties(source);
}

void Slider::setPercent(int percent) {
    _percent = std::clamp(percent, 0, 100);
    onSizeChanged();
}

// The ball is positioned relative to the slider's center. Its corner is a whole number of pixels away from there, which
// keeps the ball sharp.
void Slider::onSizeChanged() {
    PictureWidget::onSizeChanged();
    const Vec2 middle = Vec2{getContentSize().width, getContentSize().height} / 2;
    const float pixels = Director::getInstance()->getContentScaleFactor(), half = _pictures[kBall].getSize().width / 2;
    const float corner = middle.x * (float(_percent) / 50 - 1) - half;
    placeUnstretched(_pictures[kBall], {middle.x + findPixel(corner, pixels) + half, middle.y});
}

// A thin bar can be touched in the full height of the ball.
bool Slider::hitTest(const Vec2 &worldPoint) const {
    const Scale9Sprite *ball = _pictures[kBall].get();
    if (!ball) return Widget::hitTest(worldPoint);
    const Rect round = ball->getBoundingBox();
    return Rect(Vec2::ZERO, getContentSize()).unionWithRect(round).containsPoint(convertToNodeSpace(worldPoint));
}

// Checks isTakenByAncestor() even if the slider reports its touches to the widgets above.
bool Slider::onTouchBegan(Touch *touch, Event *event) {
    return !isTakenByAncestor(*touch) && PictureWidget::onTouchBegan(touch, event);
}

void Slider::reportTouch(TouchEventType type) {
    if (type == TouchEventType::BEGAN) {
        const Scale9Sprite *ball = _pictures[kBall].get();
        const Vec2 touched = convertToNodeSpace(getTouchBeganPosition());
        const float middle = getContentSize().width * float(_percent) / 100;
        _grip = ball && ball->getBoundingBox().containsPoint(touched) ? middle - touched.x : 0;
        follow(getTouchBeganPosition());
    }
    if (type == TouchEventType::MOVED && isEnabled()) follow(getTouchMovePosition());
    Widget::reportTouch(type);
}

void Slider::follow(const Vec2 &worldPoint) {
    const float part = (convertToNodeSpace(worldPoint).x + _grip) / getContentSize().width;
    const int percent = part > 0 ? int(std::lround(std::min(part, 1.f) * 100)) : 0;
    if (percent == _percent) return;
    setPercent(percent);
    reportEvent(_listener, int(EventType::ON_PERCENTAGE_CHANGED));
}

void Slider::draw(IRenderer *renderer, const Mat4 &transform, uint32_t) {
    for (const PictureSlot &picture : _pictures) drawPicture(picture, renderer, transform);
}

} // namespace cocos2d::ui
