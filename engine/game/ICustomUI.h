#pragma once

#include "engine/toolkit/InputEvent.h"

#include <memory>

namespace kivo::game {

// A layer that receives the player's input: the UI, the gestures, or the scripts. Each event is offered to the layers
// in a fixed order. Functions that return bool return whether the layer has handled the event. Later layers then do not
// get it, unless this layer is passing. Layers live as long as the process. Main thread only. The arguments are those
// of the events in engine/toolkit/InputEvent.h.
class ICustomUI {
public:
    using Point = toolkit::Point;
    using TouchList = toolkit::TouchList;
    using GesturePtr = std::shared_ptr<toolkit::GestureEvent>;

    virtual void Update() = 0; // once a logic frame
    virtual void Render() = 0;

    virtual bool OnKeyUp(int key, int modifiers) = 0;
    virtual bool OnKeyDown(int key, int modifiers, bool repeat) = 0;
    virtual bool OnChar(const std::shared_ptr<toolkit::CharEvent> &event) = 0;

    virtual bool OnMouseMove(int modifiers, const Point &point) = 0;
    virtual bool OnMouseClick(int button, int modifiers, const Point &point, int clickCount) = 0;
    virtual bool OnMouseDown(int button, int modifiers, const Point &point) = 0;
    virtual bool OnMouseUp(int button, int modifiers, const Point &point) = 0;
    virtual bool OnMouseDrag(int button, int modifiers, const Point &point) = 0;
    virtual bool OnMouseWheel(int modifiers, const Point &point, int delta) = 0;

    // `changed` contains the touches that have begun, moved, or ended, and `all` the current ones.
    virtual bool OnTouchesBegan(const TouchList &changed, const TouchList &all) = 0;
    virtual bool OnTouchesMoved(const TouchList &changed, const TouchList &all) = 0;
    virtual bool OnTouchesEnded(const TouchList &changed, const TouchList &all) = 0;
    virtual bool OnTouchesCancelled(const TouchList &changed, const TouchList &all) = 0;

    virtual bool OnGestureBegan(const GesturePtr &event) = 0;
    virtual bool OnGestureEnded(const GesturePtr &event) = 0;
    virtual bool OnGesture(const GesturePtr &event) = 0;

    virtual bool OnVirtualKeyboardShow(const toolkit::KeyboardCorner &topLeft,
                                       const toolkit::KeyboardCorner &bottomRight) = 0;
    virtual bool OnVirtualKeyboardHide() = 0;

    // Called for every layer before any of them gets the event itself.
    virtual void OnGlobalMouseDown(int button, int modifiers, const Point &point) = 0;
    virtual void OnGlobalMouseUp(int button, int modifiers, const Point &point) = 0;
    virtual void OnGlobalMouseMove(int modifiers, const Point &point) = 0;
    virtual void OnGlobalMouseClick(int button, int modifiers, const Point &point, int clickCount) = 0;
    virtual void OnGlobalMouseDrag(int button, int modifiers, const Point &point) = 0;
    virtual void OnGlobalMouseWheel(int modifiers, const Point &point, int delta) = 0;

    // Called when another layer takes over the drag or touch that this layer had.
    virtual void OnMouseDragLost(int button, int modifiers, const Point &point) = 0;
    virtual void OnTouchMoveLost(const TouchList &changed, const TouchList &all) = 0;
    // Called for the layers after the one that has handled a movement of the mouse, its wheel, or a single touch, so
    // that they know where the pointer is.
    virtual void SetPointerPosition(const Point &point) = 0;

    virtual void SetPassing(bool passing) = 0;
    virtual bool IsPassing() const = 0;
    virtual const char *GetName() const = 0; // as in client/uis of kivo.xml

protected:
    ~ICustomUI() = default;
};

} // namespace kivo::game
