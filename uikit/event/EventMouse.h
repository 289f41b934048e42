/*
 * Carries a mouse action to the callback for its type. The sender gives the type to the
 * constructor and sets the cursor, button and scroll values before dispatching. The listener keeps
 * its callbacks in an array indexed by the type, which both the setters and onEvent() reach
 * through on().
 */
#pragma once

#include "uikit/base/Geometry.h"
#include "uikit/event/Event.h"
#include "uikit/event/EventListener.h"

#include <array>

namespace cocos2d {

// Scripts use the numbers of the types and the buttons.
class EventMouse : public Event {
public:
    enum class MouseEventType { MOUSE_NONE, MOUSE_DOWN, MOUSE_UP, MOUSE_MOVE, MOUSE_SCROLL };
    // Counting goes on from -1, so left is 0, right is 1 and middle is 2.
    enum : int { MOUSE_BUTTON_NONE = -1, MOUSE_BUTTON_LEFT, MOUSE_BUTTON_RIGHT, MOUSE_BUTTON_MIDDLE };

    explicit EventMouse(MouseEventType type) : Event(Type::MOUSE), _mouseEventType(type) {}

    MouseEventType getMouseEventType() const { return _mouseEventType; }
    // In pixels from the window's top left, unlike touches.
    void setCursorPosition(float x, float y) { _cursor = {x, y}; }
    float getCursorX() const { return _cursor.x; }
    float getCursorY() const { return _cursor.y; }
    void setMouseButton(int button) { _button = button; }
    int getMouseButton() const { return _button; }
    void setScrollData(float x, float y) { _scroll = {x, y}; }
    float getScrollX() const { return _scroll.x; }
    float getScrollY() const { return _scroll.y; }

private:
    const MouseEventType _mouseEventType;
    int _button = MOUSE_BUTTON_NONE;
    Vec2 _cursor;
    Vec2 _scroll;
};

class EventListenerMouse : public EventListener {
    using MouseEventType = EventMouse::MouseEventType;

public:
    using Callback = std::function<void(EventMouse *)>;

    static EventListenerMouse *create() { return makeAutoreleased<EventListenerMouse>(); }
    EventListenerMouse() : EventListener(Type::MOUSE) {}

    void setOnMouseDownCallback(Callback callback) { on(MouseEventType::MOUSE_DOWN).swap(callback); }
    void setOnMouseUpCallback(Callback callback) { on(MouseEventType::MOUSE_UP).swap(callback); }
    void setOnMouseMoveCallback(Callback callback) { on(MouseEventType::MOUSE_MOVE).swap(callback); }
    void setOnMouseScrollCallback(Callback callback) { on(MouseEventType::MOUSE_SCROLL).swap(callback); }

private:
    Callback &on(MouseEventType type) { return _callbacks[size_t(type)]; }
    void onEvent(Event &event) override {
        auto &mouse = static_cast<EventMouse &>(event);
        call(on(mouse.getMouseEventType()), &mouse);
    }

    // Five slots, from MOUSE_NONE at 0 to MOUSE_SCROLL at 4. MOUSE_SCROLL must stay the last type,
    // or on() would index past the end. No setter fills slot 0, so an event of type MOUSE_NONE
    // calls nothing.
    std::array<Callback, size_t(MouseEventType::MOUSE_SCROLL) + 1> _callbacks;
};

} // namespace cocos2d
