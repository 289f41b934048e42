#pragma once

#include "uikit/base/Geometry.h"
#include "uikit/base/Ref.h"

namespace cocos2d {

// A finger, or the mouse with a button pressed. The object stays the same from the beginning of the touch to its end.
class Touch : public Ref {
public:
    // The position is in view coordinates. The first call also sets the start position and the previous position.
    void setTouchInfo(int id, float x, float y, double pressure = 0, double maxPressure = 0);

    // Counts from 0. A later touch may reuse it.
    int getID() const { return _touchId; }
    double getPressure() const { return _pressure; }
    double getMaxPressure() const { return _maxPressure; }

    // In points of the window, y up.
    Vec2 getLocation() const;
    Vec2 getPreviousLocation() const;
    Vec2 getStartLocation() const;
    // The center of the touched pixel; getLocation() is its top left corner. Use this to find what is under the touch.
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
