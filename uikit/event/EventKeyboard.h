/*
 * Describes the press or release of a key and the listener that receives it. The key table expands
 * into KeyCode, so keys and their numbers are kept in one place. An event fixes its key and
 * direction when it is constructed. The listener's onEvent() picks one of two callbacks by that
 * direction and passes on the key and the event.
 */
#pragma once

#include "uikit/event/Event.h"
#include "uikit/event/EventListener.h"

// The keys that the engine reports, with the numbers that scripts use. All other keys are KEY_NONE.
// clang-format off
#define KIVO_UI_KEY_CODES(X)                                                                                           \
    X(KEY_NONE, 0) X(KEY_PAUSE, 1) X(KEY_SCROLL_LOCK, 2) X(KEY_PRINT, 3) X(KEY_ESCAPE, 6) X(KEY_BACKSPACE, 7)          \
    X(KEY_TAB, 8) X(KEY_RETURN, 10) X(KEY_CAPS_LOCK, 11) X(KEY_SHIFT, 12) X(KEY_CTRL, 14) X(KEY_ALT, 16)               \
    X(KEY_INSERT, 20) X(KEY_HOME, 21) X(KEY_DELETE, 23) X(KEY_END, 24) X(KEY_LEFT_ARROW, 26) X(KEY_RIGHT_ARROW, 27)    \
    X(KEY_UP_ARROW, 28) X(KEY_DOWN_ARROW, 29) X(KEY_NUM_LOCK, 30) X(KEY_KP_PLUS, 31) X(KEY_KP_MINUS, 32)               \
    X(KEY_KP_MULTIPLY, 33) X(KEY_KP_DIVIDE, 34) X(KEY_F1, 47) X(KEY_F2, 48) X(KEY_F3, 49) X(KEY_F4, 50) X(KEY_F5, 51)  \
    X(KEY_F6, 52) X(KEY_F7, 53) X(KEY_F8, 54) X(KEY_F9, 55) X(KEY_F10, 56) X(KEY_F11, 57) X(KEY_F12, 58)               \
    X(KEY_SPACE, 59) X(KEY_0, 76) X(KEY_1, 77) X(KEY_2, 78) X(KEY_3, 79) X(KEY_4, 80) X(KEY_5, 81) X(KEY_6, 82)        \
    X(KEY_7, 83) X(KEY_8, 84) X(KEY_9, 85) X(KEY_A, 124) X(KEY_B, 125) X(KEY_C, 126) X(KEY_D, 127) X(KEY_E, 128)       \
    X(KEY_F, 129) X(KEY_G, 130) X(KEY_H, 131) X(KEY_I, 132) X(KEY_J, 133) X(KEY_K, 134) X(KEY_L, 135) X(KEY_M, 136)    \
    X(KEY_N, 137) X(KEY_O, 138) X(KEY_P, 139) X(KEY_Q, 140) X(KEY_R, 141) X(KEY_S, 142) X(KEY_T, 143) X(KEY_U, 144)    \
    X(KEY_V, 145) X(KEY_W, 146) X(KEY_X, 147) X(KEY_Y, 148) X(KEY_Z, 149)
// clang-format on

namespace cocos2d {

class EventKeyboard : public Event {
public:
// Turns each X(name, number) of the table into an enumerator: X(KEY_A, 124) becomes KEY_A = 124.
// The numbers have gaps, so a new key needs an explicit number of its own.
#define KIVO_KEY(name, number) name = number,
    enum class KeyCode { KIVO_UI_KEY_CODES(KIVO_KEY) };
#undef KIVO_KEY

    EventKeyboard(KeyCode keyCode, bool pressed) : Event(Type::KEYBOARD), _keyCode(keyCode), _pressed(pressed) {}

    KeyCode getKeyCode() const { return _keyCode; }
    bool isPressed() const { return _pressed; }

private:
    const KeyCode _keyCode;
    const bool _pressed;
};

class EventListenerKeyboard : public EventListener {
public:
    using Callback = std::function<void(EventKeyboard::KeyCode, Event *)>;

    static EventListenerKeyboard *create() { return makeAutoreleased<EventListenerKeyboard>(); }
    EventListenerKeyboard() : EventListener(Type::KEYBOARD) {}

    // The swap puts the new callback in place first; the old one is destroyed with the parameter
    // on return. An empty callback turns the notification off.
    void setOnKeyPressedCallback(Callback callback) { _onKeyPressed.swap(callback); }
    void setOnKeyReleasedCallback(Callback callback) { _onKeyReleased.swap(callback); }

private:
    void onEvent(Event &event) override {
        // The cast relies on the dispatcher passing only keyboard events to a listener of type
        // KEYBOARD.
        const auto &key = static_cast<const EventKeyboard &>(event);
        call(key.isPressed() ? _onKeyPressed : _onKeyReleased, key.getKeyCode(), &event);
    }

    Callback _onKeyPressed;
    Callback _onKeyReleased;
};

} // namespace cocos2d
