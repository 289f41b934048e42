#pragma once

#include "platform/Window.h"

#include <cstdint>
#include <optional>
#include <string>

// The current state of keyboard and mouse. Main thread only.

namespace platform {

// Virtual key codes. The codes of letters, and of the digits above them, are their upper-case ASCII codes.
namespace key {
inline constexpr int Cancel = 3;
inline constexpr int Backspace = 8;
inline constexpr int Tab = 9;
inline constexpr int Clear = 12;
inline constexpr int Enter = 13;
inline constexpr int Shift = 16;
inline constexpr int Control = 17;
inline constexpr int Alt = 18;
inline constexpr int Pause = 19;
inline constexpr int CapsLock = 20;
inline constexpr int Escape = 27;
inline constexpr int Space = 32;
inline constexpr int PageUp = 33;
inline constexpr int PageDown = 34;
inline constexpr int End = 35;
inline constexpr int Home = 36;
inline constexpr int Left = 37;
inline constexpr int Up = 38;
inline constexpr int Right = 39;
inline constexpr int Down = 40;
inline constexpr int PrintScreen = 44;
inline constexpr int Insert = 45;
inline constexpr int Delete = 46;
inline constexpr int Help = 47;
inline constexpr int LeftSystem = 91; // the key with the desktop's logo
inline constexpr int RightSystem = 92;
inline constexpr int Menu = 93;
inline constexpr int Sleep = 95;
inline constexpr int Pad0 = 96; // to Pad9 = 105
inline constexpr int PadMultiply = 106;
inline constexpr int PadAdd = 107;
inline constexpr int PadSubtract = 109;
inline constexpr int PadDecimal = 110;
inline constexpr int PadDivide = 111;
inline constexpr int F1 = 112; // to F24 = 135
inline constexpr int NumLock = 144;
inline constexpr int ScrollLock = 145;
inline constexpr int LeftShift = 160; // this and the next five are for IsKeyDown only, and never in messages
inline constexpr int RightShift = 161;
inline constexpr int LeftControl = 162;
inline constexpr int RightControl = 163;
inline constexpr int LeftAlt = 164;
inline constexpr int RightAlt = 165;
inline constexpr int Semicolon = 186;
inline constexpr int Equals = 187;
inline constexpr int Comma = 188;
inline constexpr int Minus = 189;
inline constexpr int Period = 190;
inline constexpr int Slash = 191;
inline constexpr int Backquote = 192;
inline constexpr int International = 193; // for keyboards with one key more than an American one
inline constexpr int LeftBracket = 219;
inline constexpr int Backslash = 220;
inline constexpr int RightBracket = 221;
inline constexpr int Quote = 222;
inline constexpr int Less = 226; // beside the left shift of keyboards that have one
} // namespace key

// Whether the key was held when the last message taken was posted. So Shift counts for a letter even if it has been
// released while the letter was waiting in the queue.
bool IsKeyDown(int virtualKey);
// Num Lock, Caps Lock or Scroll Lock is on.
bool IsKeyOn(int virtualKey);

Point GetCursorPosition(); // on the screen
Point ScreenToClient(WindowHandle window, Point point);

// Requests one message::MouseLeave, when the mouse leaves the window.
void TrackMouseLeave(WindowHandle window);

// While the input method is off, it gets no keys: all keys go to the program and type their plain character.
void EnableInputMethod(bool on);
// Sets the position of the caret in the program's own text field, in the client area of the active window, or nothing
// if no field is open. While there is a caret, the input method is on, and shows its list of words beside it.
void SetTextCaret(const std::optional<Rect> &caret);
// Text for that field that the user is composing with the input method and has not confirmed yet. UTF-8, usually empty.
std::string GetComposition();

} // namespace platform
