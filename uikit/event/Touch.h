#pragma once

#include "uikit/base/Geometry.h"
#include "uikit/base/Ref.h"

namespace cocos2d {

// One finger, or the mouse with a button held: the same object from its beginning to its end.
class Touch : public Ref {
public:
    // In the view's coordinates. The first call also sets where the touch began and was before.
    void setTouchInfo(int id, float x, float y, double pressure = 0, double maxPressure = 0);

    // From 0; another touch may have it after this one's end.
    int getID() const { return _touchId; }
    double getPressure() const { return _pressure; }
    double getMaxPressure() const { return _maxPressure; }

    // In points of the window, y up.
    Vec2 getLocation() const;
    Vec2 getPreviousLocation() const;
    Vec2 getStartLocation() const;
    // Of the pixel that it is on, whose top left corner is its location: what lies there is under the touch.
    Vec2 getMiddle() const;
    Vec2 getDelta() const { return getLocation() - getPreviousLocation(); }

    // In the view's coordinates: points from the top left of its viewport rectangle.
    Vec2 getLocationInView() const { return _point; }
    Vec2 getPreviousLocationInView() const { return _previousPoint; }
    Vec2 getStartLocationInView() const { return _startPoint; }

private:
    int _touchId = 0;
    bool _startPointCaptured = false;
    Vec2 _startPoint;
    Vec2 _point;
    Vec2 _previousPoint;
    double _pressure = 0;
    double _maxPressure = 0;
};

} // namespace cocos2d
