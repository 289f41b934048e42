#include "engine/pyclient/PyGameUI.h"

#include "engine/common/log/LogPrint.h"
#include "engine/pyclient/GameFunction.h"
#include "engine/script/Ref.h"

#include <algorithm>

namespace kivo::pyclient {

using python::Ref;
using toolkit::MouseButton::Left;

namespace {

// The first argument of the scripts' key and mouse functions.
namespace message {
constexpr int ButtonDown = 1;
constexpr int ButtonUp = 2;
constexpr int Wheel = 3;
constexpr int KeyDown = 4;
constexpr int KeyUp = 5;
constexpr int DoubleClick = 7;
constexpr int Click = 8;
constexpr int DragLost = 10;
} // namespace message

template <class... Arguments>
void Call(const char *function, const char *format, Arguments... arguments) {
    CallGame(common::g_interfaces.python, function, format, arguments...);
}

void CallClick(const char *function, int button, int clickCount) {
    if (clickCount == 1) Call(function, "(ii)", message::Click, button);
    if (clickCount == 2) Call(function, "(ii)", message::DoubleClick, button);
}

void PlaceMouse(const toolkit::Point &point) {
    Call("set_mouse_pos", "(ii)", point.x, point.y);
    common::LogPrint(common::LogLevel::Trace, "[PyGameUI]mouse pos(%d, %d)\n", point.x, point.y);
}

} // namespace

// --- keys

bool PyGameUI::OnKeyDown(int key, int, bool) {
    Call("on_key_msg", "(ii)", message::KeyDown, key);
    return true;
}

bool PyGameUI::OnKeyUp(int key, int) {
    Call("on_key_msg", "(ii)", message::KeyUp, key);
    return true;
}

// --- mouse

bool PyGameUI::OnMouseClick(int button, int, const Point &, int clickCount) {
    CallClick("on_mouse_msg", button, clickCount);
    return true;
}

bool PyGameUI::OnMouseDown(int button, int, const Point &) {
    Call("on_mouse_msg", "(ii)", message::ButtonDown, button);
    return true;
}

bool PyGameUI::OnMouseUp(int button, int, const Point &) {
    Call("on_mouse_msg", "(ii)", message::ButtonUp, button);
    return true;
}

bool PyGameUI::OnMouseWheel(int modifiers, const Point &, int delta) {
    Call("on_mouse_wheel", "(iii)", message::Wheel, delta, modifiers);
    return true;
}

void PyGameUI::OnGlobalMouseDown(int button, int, const Point &point) {
    PlaceMouse(point);
    Call("on_global_mouse_msg", "(ii)", message::ButtonDown, button);
}

void PyGameUI::OnGlobalMouseUp(int button, int, const Point &point) {
    PlaceMouse(point);
    Call("on_global_mouse_msg", "(ii)", message::ButtonUp, button);
}

void PyGameUI::OnGlobalMouseMove(int, const Point &point) { PlaceMouse(point); }

void PyGameUI::OnGlobalMouseClick(int button, int, const Point &point, int clickCount) {
    PlaceMouse(point);
    CallClick("on_global_mouse_msg", button, clickCount);
}

void PyGameUI::OnGlobalMouseDrag(int, int, const Point &point) { PlaceMouse(point); }

void PyGameUI::OnGlobalMouseWheel(int modifiers, const Point &, int delta) {
    Call("on_global_mouse_wheel", "(iii)", message::Wheel, delta, modifiers);
}

void PyGameUI::OnMouseDragLost(int button, int, const Point &) {
    Call("on_mouse_msg", "(ii)", message::DragLost, button);
}

void PyGameUI::SetPointerPosition(const Point &point) { Call("set_mouse_pos", "(ii)", point.x, point.y); }

// --- touches

static void CallWithTouches(const char *function, const toolkit::TouchList &touches) {
    if (!common::g_interfaces.python) return;
    Ref list = Ref::Take(PyList_New(0));
    for (const auto &touch : touches) {
        const auto &[id, x, y, details, flags, count, pressure, maxPressure] = *touch;
        Ref tuple = Ref::Take(Py_BuildValue("(iiiiiiIidd)", id, x, y, details[0], details[1], details[2], flags, count,
                                            pressure, maxPressure));
        PyList_Append(list.Get(), tuple.Get());
    }
    Call(function, "(O)", list.Get());
}

static void PlaceMouse(const toolkit::TouchList &touches) {
    if (!touches.empty()) Call("set_mouse_pos", "(ii)", touches.front()->x, touches.front()->y);
}

bool PyGameUI::BeganHere(const TouchList &touches) const {
    return std::all_of(touches.begin(), touches.end(),
                       [this](const auto &touch) { return touches_.contains(touch->id); });
}

bool PyGameUI::OnTouchesBegan(const TouchList &touches, const TouchList &) {
    for (const auto &touch : touches) touches_.insert(touch->id);
    CallWithTouches("on_touches_began", touches);
    PlaceMouse(touches);
    Call("on_mouse_msg", "(ii)", message::ButtonDown, Left);
    return true;
}

bool PyGameUI::OnTouchesMoved(const TouchList &touches, const TouchList &) {
    if (BeganHere(touches)) CallWithTouches("on_touches_moved", touches);
    PlaceMouse(touches);
    return true;
}

bool PyGameUI::OnTouchesEnded(const TouchList &touches, const TouchList &) {
    if (!BeganHere(touches)) return false;
    CallWithTouches("on_touches_ended", touches);
    PlaceMouse(touches);
    Call("on_mouse_msg", "(ii)", message::ButtonUp, Left);
    return true;
}

bool PyGameUI::OnTouchesCancelled(const TouchList &touches, const TouchList &) {
    touches_.clear();
    CallWithTouches("on_touches_cancelled", touches);
    return true;
}

void PyGameUI::OnTouchMoveLost(const TouchList &, const TouchList &) {
    Call("on_mouse_msg", "(ii)", message::DragLost, Left);
}

// --- gestures and the keyboard on the screen

static bool CallWithGesture(const char *function, const toolkit::GestureEvent &event) {
    const auto &[source, kind, details, value, count, values, flags] = event.data;
    Call(function, "((iiiififffffi))", source, kind, details[0], details[1], value, count, values[0], values[1],
         values[2], values[3], values[4], flags);
    return true;
}

bool PyGameUI::OnGestureBegan(const GesturePtr &event) { return CallWithGesture("on_gesture_began", *event); }
bool PyGameUI::OnGestureEnded(const GesturePtr &event) { return CallWithGesture("on_gesture_ended", *event); }

bool PyGameUI::OnGesture(const GesturePtr &event) {
    constexpr int tap = 16;
    constexpr int doubleTap = 128;
    CallWithGesture("on_gesture", *event);
    if (event->data.kind == tap) CallClick("on_mouse_msg", Left, 1);
    if (event->data.kind == doubleTap) CallClick("on_mouse_msg", Left, 2);
    return true;
}

bool PyGameUI::OnVirtualKeyboardShow(const toolkit::KeyboardCorner &topLeft,
                                     const toolkit::KeyboardCorner &bottomRight) {
    Call("on_vkb", "((dddd))", topLeft.x, topLeft.y, bottomRight.x - topLeft.x, bottomRight.y - topLeft.y);
    return true;
}

bool PyGameUI::OnVirtualKeyboardHide() {
    Call("on_vkb", "(z)", nullptr);
    return true;
}

} // namespace kivo::pyclient
