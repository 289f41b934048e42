/*
 * Stores the points of a touch in view coordinates and converts them to window space when they are
 * asked for, so the results follow the current view.
 */
#include "uikit/event/Touch.h"

#include "uikit/base/Director.h"
#include "uikit/base/GLView.h"

namespace cocos2d {

namespace {

Vec2 toWindow(const Vec2 &locationInView) {
    const GLView *view = Director::getInstance()->getOpenGLView();
    // Without a view the position is returned unconverted.
    return view ? view->convertToWindowSpace(locationInView) : locationInView;
}

} // namespace

void Touch::setTouchInfo(int id, float x, float y, double pressure, double maxPressure) {
    _touchId = id;
    _previousPoint = std::exchange(_point, {x, y});
    _pressure = pressure;
    _maxPressure = maxPressure;
    // After calls with (10, 20) and (13, 20), the start and previous points are both (10, 20).
    if (!std::exchange(_startPointCaptured, true)) _startPoint = _previousPoint = _point;
}

Vec2 Touch::getLocation() const { return toWindow(_point); }
Vec2 Touch::getMiddle() const {
    const Vec2 scale = Director::getInstance()->getPixelsPerPoint();
    // Half a pixel right and down, in points: at 2 pixels per point this adds (0.25, -0.25).
    return getLocation() + Vec2{0.5f / scale.x, -0.5f / scale.y};
}

Vec2 Touch::getPreviousLocation() const { return toWindow(_previousPoint); }
Vec2 Touch::getStartLocation() const { return toWindow(_startPoint); }

} // namespace cocos2d
