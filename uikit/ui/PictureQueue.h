#pragma once

#include "uikit/base/RefPtr.h"

#include <deque>

namespace cocos2d::ui {

class Widget;

// Loads the pictures of widgets over several frames. Only used for pictures that are not in memory, and while
// `loadsImmediately` is off. The settings survive clear(). Main thread only.
class PictureQueue {
public:
    static PictureQueue &getInstance();

    void setLoadsImmediately(bool immediately) { _loadsImmediately = immediately; }
    bool loadsImmediately() const { return _loadsImmediately; }
    // A step loads no further widget after this many seconds, or this many widgets.
    void setLimits(float seconds, int count) {
        _limitSeconds = seconds;
        _limitCount = count;
    }

    // The queue keeps the widget alive until its turn. Ignores a widget that is already waiting, or does not support
    // it.
    void add(Widget *widget);
    // Called 60 times per second while widgets are waiting. A widget that nothing else references is dropped, and does
    // not count.
    void step();
    // Waiting widgets do not get their pictures.
    void clear();

private:
    bool _loadsImmediately = true;
    float _limitSeconds = 0.01f;
    int _limitCount = 15;
    std::deque<RefPtr<Widget>> _waiting;
};

} // namespace cocos2d::ui
