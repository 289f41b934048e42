#pragma once

#include "engine/game/ICustomUI.h"

#include <set>

namespace kivo::pyclient {

// The UI layer of the scripts. Each event calls a function of the module `game`:
//
//     on_key_msg(message, key)
//     on_mouse_msg(message, button)            on_global_mouse_msg: the same, also when another layer took the event
//     on_mouse_wheel(3, delta, modifiers)      on_global_mouse_wheel
//     set_mouse_pos(x, y)                      before the messages of that place
//     on_touches_began(touches)                ..._moved, _ended, _cancelled; a touch is a tuple of the fields of Touch
//     on_gesture_began(gesture)                on_gesture, on_gesture_ended; a tuple of the fields of GestureData
//     on_vkb((left, top, width, height))       the keyboard on the screen; None when it goes
//
// The first finger is also the left mouse button, so that a game for the mouse works without changes. The game's frame
// holds the interpreter's lock during all calls.
class PyGameUI final : public game::ICustomUI {
public:
    void Update() override {}
    void Render() override {}

    bool OnKeyUp(int key, int modifiers) override;
    bool OnKeyDown(int key, int modifiers, bool repeat) override;
    bool OnChar(const std::shared_ptr<toolkit::CharEvent> &) override { return false; }

    bool OnMouseMove(int, const Point &) override { return true; }
    bool OnMouseClick(int button, int modifiers, const Point &point, int clickCount) override;
    bool OnMouseDown(int button, int modifiers, const Point &point) override;
    bool OnMouseUp(int button, int modifiers, const Point &point) override;
    bool OnMouseDrag(int, int, const Point &) override { return true; }
    bool OnMouseWheel(int modifiers, const Point &point, int delta) override;

    bool OnTouchesBegan(const TouchList &touches, const TouchList &) override;
    bool OnTouchesMoved(const TouchList &touches, const TouchList &) override;
    bool OnTouchesEnded(const TouchList &touches, const TouchList &) override;
    bool OnTouchesCancelled(const TouchList &touches, const TouchList &) override;

    bool OnGestureBegan(const GesturePtr &event) override;
    bool OnGestureEnded(const GesturePtr &event) override;
    bool OnGesture(const GesturePtr &event) override;

    bool OnVirtualKeyboardShow(const toolkit::KeyboardCorner &topLeft,
                               const toolkit::KeyboardCorner &bottomRight) override;
    bool OnVirtualKeyboardHide() override;

    void OnGlobalMouseDown(int button, int modifiers, const Point &point) override;
    void OnGlobalMouseUp(int button, int modifiers, const Point &point) override;
    void OnGlobalMouseMove(int modifiers, const Point &point) override;
    void OnGlobalMouseClick(int button, int modifiers, const Point &point, int clickCount) override;
    void OnGlobalMouseDrag(int button, int modifiers, const Point &point) override;
    void OnGlobalMouseWheel(int modifiers, const Point &point, int delta) override;

    void OnMouseDragLost(int button, int modifiers, const Point &point) override;
    void OnTouchMoveLost(const TouchList &, const TouchList &) override;
    void SetPointerPosition(const Point &point) override;

    void SetPassing(bool passing) override { passing_ = passing; }
    bool IsPassing() const override { return passing_; }
    const char *GetName() const override { return "pygame"; }

private:
    bool BeganHere(const TouchList &touches) const;

    bool passing_ = false;
    std::set<int> touches_; // ids of all touches that began here since the last cancel
};

} // namespace kivo::pyclient
