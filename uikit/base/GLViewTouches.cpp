#include "uikit/base/GLView.h"
#include "uikit/base/Log.h"
#include "uikit/event/EventDispatcher.h"
#include "uikit/event/EventTouch.h"

#include <array>

// Turns the points that the window reports into touches that last from their beginning to their end.

namespace cocos2d {

namespace {

using EventCode = EventTouch::EventCode;
using Touches = std::vector<RefPtr<Touch>>;

struct TouchSlot {
    intptr_t pointId = 0;
    RefPtr<Touch> touch; // null: the slot is free
};
using TouchTable = std::array<TouchSlot, GLView::MAX_TOUCHES>;

// Shared by all views. A touch's id is its index in this table.
TouchTable &getTable() {
    static TouchTable &table = *new TouchTable;
    return table;
}

template <class Predicate>
TouchSlot *findSlot(Predicate predicate) {
    const auto found = std::ranges::find_if(getTable(), predicate);
    return found == getTable().end() ? nullptr : &*found;
}

TouchSlot *findSlotOf(const TouchPoint &point) {
    return findSlot([&](const TouchSlot &slot) { return slot.touch && slot.pointId == point.id; });
}

void moveTouch(TouchSlot &slot, const TouchPoint &point, const GLView &view) {
    const Vec2 pixel = Vec2{point.x, point.y} - view.getViewPortRect().origin;
    slot.touch->setTouchInfo(int(&slot - getTable().data()), pixel.x / view.getScaleX(), pixel.y / view.getScaleY(),
                             point.pressure, point.maxPressure);
}

// Updates and returns the touches of these points. If `ending` is true, also removes them from the table.
Touches followTouches(std::span<const TouchPoint> points, const GLView &view, bool ending) {
    Touches touches;
    for (const TouchPoint &point : points) {
        TouchSlot *slot = findSlotOf(point);
        if (!slot) {
            logWithLevel(kLogDetail, "if the index doesn't exist, it is an error");
            continue;
        }
        logWithLevel(kLogNotice,
                     ending ? "Ending touches with id: %d, x=%f, y=%f" : "Moving touches with id: %d, x=%f, y=%f",
                     int(point.id), point.x, point.y);
        moveTouch(*slot, point, view);
        touches.push_back(slot->touch);
        if (ending) slot->touch = nullptr;
    }
    return touches;
}

bool dispatch(EventCode code, Touches touches, const char *whenEmpty) {
    if (touches.empty()) {
        logWithLevel(kLogDetail, "%s", whenEmpty);
        return false;
    }
    EventTouch event(code, std::move(touches));
    EventDispatcher::getInstance()->dispatchEvent(&event);
    return event.isStopped();
}

bool endTouches(EventCode code, std::span<const TouchPoint> points, const GLView &view) {
    Touches touches = followTouches(points, view, true);
    const bool dropAll = touches.empty() || code == EventCode::CANCELLED;
    const bool stopped = dispatch(code, std::move(touches), "touchesEnded or touchesCancel: size = 0");
    if (dropAll) GLView::resetTouches();
    return stopped;
}

} // namespace

bool GLView::handleTouchesBegin(std::span<const TouchPoint> points) {
    Touches touches;
    for (const TouchPoint &point : points) {
        if (findSlotOf(point)) continue;
        TouchSlot *slot = findSlot([](const TouchSlot &candidate) { return !candidate.touch; });
        if (!slot) {
            logWithLevel(kLogDetail, "The touches is more than MAX_TOUCHES, unusedIndex = %d", -1);
            continue;
        }
        *slot = {point.id, makeRef<Touch>()};
        moveTouch(*slot, point, *this);
        const Vec2 position = slot->touch->getLocationInView();
        logWithLevel(kLogNotice, "x = %f y = %f", position.x, position.y);
        touches.push_back(slot->touch);
    }
    return dispatch(EventCode::BEGAN, std::move(touches), "touchesBegan: size = 0");
}

bool GLView::handleTouchesMove(std::span<const TouchPoint> points) {
    return dispatch(EventCode::MOVED, followTouches(points, *this, false), "touchesMoved: size = 0");
}

bool GLView::handleTouchesEnd(std::span<const TouchPoint> points) {
    return endTouches(EventCode::ENDED, points, *this);
}

bool GLView::handleTouchesCancel(std::span<const TouchPoint> points) {
    return endTouches(EventCode::CANCELLED, points, *this);
}

void GLView::resetTouches() { getTable().fill({}); }

} // namespace cocos2d
