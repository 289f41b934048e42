#pragma once

#include "engine/common/module/IBase.h"

#include <cstdint>
#include <memory>
#include <vector>

// Input events from keyboard, mouse and screen. A window creates one for each message, and passes it to the listener
// for its type (IEventListeners.h), either immediately or in the next frame.

namespace kivo::toolkit {

// One bit for each modifier key that is held, and for each lock that is on.
namespace ModifierMask {
inline constexpr int LeftShift = 1;
inline constexpr int RightShift = 2;
inline constexpr int LeftControl = 64;
inline constexpr int RightControl = 128;
inline constexpr int LeftAlt = 256;
inline constexpr int RightAlt = 512;
inline constexpr int LeftSystem = 1024;
inline constexpr int RightSystem = 2048;
inline constexpr int NumLock = 4096;
inline constexpr int CapsLock = 8192;
inline constexpr int ScrollLock = 16384;
} // namespace ModifierMask

// Buttons of the mouse, as listeners and scripts know them.
namespace MouseButton {
inline constexpr int None = -1;
inline constexpr int Left = 1;
inline constexpr int Right = 2;
inline constexpr int Middle = 4;
} // namespace MouseButton

struct Point {
    int x = 0;
    int y = 0;
    bool operator==(const Point &) const = default;
};

class InputEvent : public foundation::Implements<InputEvent> {
public:
    static constexpr uint32_t kTypeId = 6008;
    static constexpr const char *kTypeName = "InputEvent";
};
using InputEventPtr = std::shared_ptr<InputEvent>;

class KeyEvent : public foundation::Implements<KeyEvent, InputEvent> {
public:
    static constexpr uint32_t kTypeId = 6009;
    static constexpr const char *kTypeName = "KeyEvent";

    enum class Kind { Up = 0, Down = 1 };

    Kind kind = Kind::Up;
    int key = 0; // virtual key: letters by their upper-case ASCII codes, 37 to 40 the arrows
    int modifiers = 0;
    bool repeat = false; // the key was down already
};

class CharEvent : public foundation::Implements<CharEvent, InputEvent> {
public:
    static constexpr uint32_t kTypeId = 6037;
    static constexpr const char *kTypeName = "CharEvent";

    int character = 0;   // one UTF-16 unit
    bool repeat = false; // typed by a key that was down already
};

class MouseEvent : public foundation::Implements<MouseEvent, InputEvent> {
public:
    static constexpr uint32_t kTypeId = 6010;
    static constexpr const char *kTypeName = "MouseEvent";

    enum class Action { Click = 0, Drag = 1, Move = 4, Down = 5, Up = 6, Wheel = 7 };

    Action action = Action::Move;
    int button = MouseButton::None; // of a drag with several buttons held: the first of left, right, middle
    Point point;                    // in the client area, pixels
    int modifiers = 0;
    int clickCount = 0; // of a click: 1, or 2 for the second press of a double click
    int wheelDelta = 0; // 120 a notch, positive away from the user
};

// Touches, gestures and the on-screen keyboard only exist on hand-held devices, not in a desktop window. Scripts get
// all fields of a touch and of a gesture, in this order.

// One finger on the screen.
struct Touch {
    int id = 0;
    int x = 0; // pixels in the client area
    int y = 0;
    int details[3] = {};
    uint32_t flags = 0;
    int count = 0;
    double pressure = 0;
    double maxPressure = 0;
};
using TouchList = std::vector<std::shared_ptr<Touch>>;

class TouchEvent : public foundation::Implements<TouchEvent, InputEvent> {
public:
    static constexpr uint32_t kTypeId = 6011;
    static constexpr const char *kTypeName = "TouchEvent";

    enum class Kind { Began = 0, Cancelled = 1, Ended = 2, Moved = 3 };

    Kind kind = Kind::Began;
    TouchList touches[2]; // the touches that have changed, then all current ones
};

struct GestureData {
    int source = 0;
    int kind = 0; // 16 a tap, 128 a double tap
    int details[2] = {};
    float value = 0;
    int count = 0;
    float values[5] = {};
    int flags = 0;
};

class GestureEvent : public foundation::Implements<GestureEvent, InputEvent> {
public:
    static constexpr uint32_t kTypeId = 6033;
    static constexpr const char *kTypeName = "GestureEvent";

    enum class Kind { Began = 0, Ended = 1, Changed = 2, Recognized = 3 };

    Kind kind = Kind::Began;
    GestureData data;
};

struct KeyboardCorner {
    double x = 0;
    double y = 0;
};

class VirtualKeyboardEvent : public foundation::Implements<VirtualKeyboardEvent, InputEvent> {
public:
    static constexpr uint32_t kTypeId = 6036;
    static constexpr const char *kTypeName = "VirtualKeyboardEvent";

    enum class Kind { Shown = 0, Hidden = 1 };

    Kind kind = Kind::Shown;
    KeyboardCorner topLeft;
    KeyboardCorner bottomRight;
};

} // namespace kivo::toolkit
