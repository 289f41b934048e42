#pragma once

#include "uikit/base/RefPtr.h"

#include <deque>

namespace cocos2d::ui {

class Widget;

// Gives widgets their pictures a few a frame: those that are not in memory, while `loadsAtOnce` is off. The settings
// outlast whatever waits. Main thread only.
class PictureQueue {
public:
    static PictureQueue &getInstance();

    void setLoadsAtOnce(bool atOnce) { _loadsAtOnce = atOnce; }
    bool loadsAtOnce() const { return _loadsAtOnce; }
    // A step begins no further widget after so many seconds, or so many widgets.
    void setLimits(float seconds, int count) {
        _limitSeconds = seconds;
        _limitCount = count;
    }

    // The queue holds it until its turn. One that is there already, or cannot wait, is ignored.
    void add(Widget *widget);
    // The step, 60 times a second while any waits. A widget that nobody else holds is dropped, and does not count.
    void step();
    // Those that wait do not get their pictures.
    void clear();

private:
    bool _loadsAtOnce = true;
    float _limitSeconds = 0.01f;
    int _limitCount = 15;
    std::deque<RefPtr<Widget>> _waiting;
};

} // namespace cocos2d::ui
