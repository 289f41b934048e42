#pragma once

#include <cstdint>
#include <optional>

namespace platform {

// Identifies a window, also for scripts, where it is an int. A small number that is never used again. 0 means no
// window.
using WindowHandle = int32_t;

// The messages have the same numbers as on Windows, because scripts and engine code use those.
namespace message {
inline constexpr uint32_t Create = 1;
inline constexpr uint32_t Destroy = 2;
inline constexpr uint32_t Move = 3;     // lParam: origin of the client area on the screen
inline constexpr uint32_t Size = 5;     // wParam: SizeKind, lParam: width and height of the client area
inline constexpr uint32_t Activate = 6; // wParam: 0 no longer active, 1 active, 2 active by a click
inline constexpr uint32_t Close = 16;
inline constexpr uint32_t Quit = 18; // wParam: exit code; no window, never dispatched
inline constexpr uint32_t ShowWindow = 24;
inline constexpr uint32_t SetCursor = 32;     // lParam: low word hitClient
inline constexpr uint32_t GetSizeLimits = 36; // lParam: SizeLimits to fill in (platform/Window.h)
inline constexpr uint32_t BeforeCreate = 129; // sent first; if the window returns 0, it is not created
inline constexpr uint32_t KeyDown = 256;      // wParam: virtual key (platform/Input.h), lParam: keybits
inline constexpr uint32_t KeyUp = 257;
inline constexpr uint32_t Char = 258;       // wParam: control character that a key types: 8, 13, 1 for Control with A
inline constexpr uint32_t SysKeyDown = 260; // with Alt held
inline constexpr uint32_t SysKeyUp = 261;
inline constexpr uint32_t UniChar = 265; // wParam: a UTF-16 unit of text that is typed, lParam: keybits::WasDown or 0
inline constexpr uint32_t SysCommand = 274;
inline constexpr uint32_t MouseMove = 512; // wParam: heldbits, lParam: point in the client area; same for buttons
inline constexpr uint32_t LeftButtonDown = 513;
inline constexpr uint32_t LeftButtonUp = 514;
inline constexpr uint32_t RightButtonDown = 516;
inline constexpr uint32_t RightButtonUp = 517;
inline constexpr uint32_t MiddleButtonDown = 519;
inline constexpr uint32_t MiddleButtonUp = 520;
inline constexpr uint32_t MouseWheel = 522; // wParam: high word 120 per notch; lParam: a point on the screen
inline constexpr uint32_t EnterSizeMove = 561;
inline constexpr uint32_t ExitSizeMove = 562;
inline constexpr uint32_t MouseLeave = 675; // once for each TrackMouseLeave
inline constexpr uint32_t User = 1024;      // the program's own messages start here
} // namespace message

enum class SizeKind : uint32_t { Restored = 0, Minimized = 1, Maximized = 2 };

inline constexpr int hitClient = 1;

// Buttons and keys that are held, in wParam of a mouse message.
namespace heldbits {
inline constexpr uintptr_t Left = 1;
inline constexpr uintptr_t Right = 2;
inline constexpr uintptr_t Shift = 4;
inline constexpr uintptr_t Control = 8;
inline constexpr uintptr_t Middle = 16;
} // namespace heldbits

// lParam of a key message.
namespace keybits {
inline constexpr intptr_t RightShift = 0x36 << 16; // the scan code, given for this key only
inline constexpr intptr_t Extended = 1 << 24;      // the right one of two keys, or the one outside the number pad
inline constexpr intptr_t AltHeld = 1 << 29;
inline constexpr intptr_t WasDown = 1 << 30; // in KeyDown, and in the text that it types: the key repeats
inline constexpr intptr_t Released = intptr_t{1} << 31;
} // namespace keybits

// Packs two signed 16-bit words, as in messages with points and sizes.
constexpr intptr_t PackWords(int low, int high) {
    return static_cast<intptr_t>((static_cast<uint32_t>(high) & 0xFFFF) << 16 | (static_cast<uint32_t>(low) & 0xFFFF));
}
constexpr int SignedLowWord(uintptr_t value) { return static_cast<int16_t>(value & 0xFFFF); }
constexpr int SignedHighWord(uintptr_t value) { return static_cast<int16_t>(value >> 16 & 0xFFFF); }
constexpr int LowWord(uintptr_t value) { return static_cast<int>(value & 0xFFFF); }
constexpr int HighWord(uintptr_t value) { return static_cast<int>(value >> 16 & 0xFFFF); }

struct Message {
    WindowHandle window = 0;
    uint32_t id = 0;
    uintptr_t wParam = 0;
    intptr_t lParam = 0;

    bool operator==(const Message &) const = default;
};

// The process has one message queue. Any thread posts messages; the main thread takes and dispatches them:
//
//     for (;;) {
//         if (auto message = TakeMessage()) {
//             if (message->id == message::Quit) return static_cast<int>(message->wParam);
//             DispatchMessage(*message);
//         } else {
//             ... one frame ...
//         }
//     }
//
// Messages arrive in the order in which they were posted, including those of keyboard, mouse and desktop. Waiting mouse
// moves are merged, and so are waiting sizes of a window. So a slow frame gets one of them, but every click.

// Never waits. Returns nothing if the queue is empty.
std::optional<Message> TakeMessage();
// Waits until TakeMessage has something to return.
void WaitMessage();
// Whether a Quit message will come once the queue is empty, because the program has posted one or was told to end. For
// loops that take no messages for a while.
bool IsQuitPending();
// Calls the window's procedure and returns its result, or 0 if the window is gone.
intptr_t DispatchMessage(const Message &message);

void PostMessage(WindowHandle window, uint32_t id, uintptr_t wParam = 0, intptr_t lParam = 0);
// TakeMessage returns the Quit message when no other message is waiting.
void PostQuitMessage(int exitCode);
// Calls the window's procedure at once, past the queue. Main thread only.
intptr_t SendMessage(WindowHandle window, uint32_t id, uintptr_t wParam = 0, intptr_t lParam = 0);

} // namespace platform
