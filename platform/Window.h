#pragma once

#include "platform/Cursor.h"
#include "platform/Message.h"

#include <string>

// Windows on the desktop. Main thread only.
//
// Positions and sizes are those of the client area; the frame around it belongs to the window manager. Without a
// display, windows exist off screen, and OpenGL works there, too.

namespace platform {

struct Point {
    int x = 0;
    int y = 0;
    bool operator==(const Point &) const = default;
};

struct Size {
    int width = 0;
    int height = 0;
    bool operator==(const Size &) const = default;
};

struct Rect {
    int left = 0;
    int top = 0;
    int right = 0;
    int bottom = 0;
    bool operator==(const Rect &) const = default;
};

// Style bits of a window, with the values that scripts use.
namespace style {
inline constexpr uint32_t Popup = 0x80000000;
inline constexpr uint32_t Minimize = 0x20000000;
inline constexpr uint32_t Visible = 0x10000000;
inline constexpr uint32_t ClipSiblings = 0x04000000;
inline constexpr uint32_t ClipChildren = 0x02000000;
inline constexpr uint32_t Maximize = 0x01000000;
inline constexpr uint32_t Caption = 0x00C00000;
inline constexpr uint32_t SystemMenu = 0x00080000;
inline constexpr uint32_t SizingFrame = 0x00040000;
inline constexpr uint32_t MinimizeBox = 0x00020000;
inline constexpr uint32_t MaximizeBox = 0x00010000;
inline constexpr uint32_t OverlappedWindow = Caption | SystemMenu | SizingFrame | MinimizeBox | MaximizeBox;
} // namespace style

using WindowProc = intptr_t (*)(WindowHandle window, uint32_t message, uintptr_t wParam, intptr_t lParam);

struct WindowClass {
    std::string name;
    WindowProc procedure = nullptr;
    CursorPtr cursor; // shown by DefaultWindowProc; if null, the cursor stays as it is
    CursorFrame icon; // for the window's frame and the desktop's window lists; may be empty
};

// Filled in by the window for message::GetSizeLimits. 0 means no limit.
struct SizeLimits {
    int minWidth = 0;
    int minHeight = 0;
    int maxWidth = 0;
    int maxHeight = 0;
};

// False when the name is taken.
bool RegisterWindowClass(const WindowClass &windowClass);
// False while a window of the class exists.
bool UnregisterWindowClass(const std::string &name);

// Sends message::BeforeCreate and message::Create before it returns. Returns 0 if the class does not exist, the system
// refuses, BeforeCreate returns 0 or Create returns -1.
WindowHandle CreateWindow(const std::string &className, const std::string &title, uint32_t windowStyle,
                          const Rect &client);
// Sends message::Destroy before it returns. Like all functions with a window that return bool, returns false if there
// is no such window.
bool DestroyWindow(WindowHandle window);
bool IsWindow(WindowHandle window);

// Default handling of messages, for window procedures: Close destroys the window, SetCursor shows the cursor of the
// class, SysCommand minimizes, maximizes, restores or closes.
intptr_t DefaultWindowProc(WindowHandle window, uint32_t message, uintptr_t wParam, intptr_t lParam);

enum class ShowCommand { Hide, Show, Minimize, Maximize, Restore };
void ShowWindow(WindowHandle window, ShowCommand command);

bool SetWindowTitle(WindowHandle window, const std::string &title);
std::string GetWindowTitle(WindowHandle window);
bool MoveWindow(WindowHandle window, Point position);
bool ResizeWindow(WindowHandle window, Size size);
// Call when the window's size limits have changed. Sends message::GetSizeLimits to the window, and limits the sizes
// that the user can choose.
void UpdateSizeLimits(WindowHandle window);
// Asks for the user's attention until the window has the keyboard.
void FlashWindow(WindowHandle window);
// Covers the whole screen in the desktop's resolution, or restores the window's former position and size.
bool SetFullScreen(WindowHandle window, bool on);

// Size 0 x 0 when there is no such window.
Size GetClientSize(WindowHandle window);
Rect GetClientRect(WindowHandle window);      // on the screen
uint32_t GetWindowStyle(WindowHandle window); // with the current state of Visible, Minimize, and Maximize
// The window with the keyboard focus; 0 if it belongs to another program.
WindowHandle GetActiveWindow();

// Size of the first screen in pixels.
Size GetScreenSize();
// Returns the position at which a client area of this size is centered on the first screen. With several screens, the
// first one need not begin at 0, 0.
Point CenterOnScreen(Size size);
// Dots per inch of the window's screen, horizontally and vertically. 96 x 96 if the screen does not report them.
Size GetWindowDpi(WindowHandle window);

} // namespace platform
