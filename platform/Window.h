#pragma once

#include "platform/Cursor.h"
#include "platform/Message.h"

#include <string>

// Windows of the desktop. All of this is for the main thread.
//
// Positions and sizes are those of the client area; the frame around it belongs to the window manager.
// Without a display the windows exist all the same, off screen and with a working OpenGL.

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

// Style bits of a window, numbered as scripts know them.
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
    CursorPtr cursor; // shown by the default procedure; none leaves the cursor as it is
    CursorFrame icon; // for the window's frame and the desktop's lists; may be empty
};

// What a window fills in for message::GetSizeLimits; 0 is no limit.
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

// message::BeforeCreate and message::Create arrive inside this call. 0 when there is no such class, the system
// refuses, BeforeCreate answers 0 or Create answers -1.
WindowHandle CreateWindow(const std::string &className, const std::string &title, uint32_t windowStyle,
                          const Rect &client);
// message::Destroy arrives inside this call.
bool DestroyWindow(WindowHandle window);
bool IsWindow(WindowHandle window);

// What a window procedure leaves to the system: Close destroys the window, SetCursor shows the class's cursor,
// SysCommand minimises, maximises, restores or closes.
intptr_t DefaultWindowProc(WindowHandle window, uint32_t message, uintptr_t wParam, intptr_t lParam);

enum class ShowCommand { Hide, Show, Minimize, Maximize, Restore };
void ShowWindow(WindowHandle window, ShowCommand command);

bool SetWindowTitle(WindowHandle window, const std::string &title);
std::string GetWindowTitle(WindowHandle window);
bool MoveWindow(WindowHandle window, Point position);
bool ResizeWindow(WindowHandle window, Size size);
// Asks the window by message::GetSizeLimits how small and how large its user may make it.
void UpdateSizeLimits(WindowHandle window);
// Asks for the user's attention until the window has the keyboard.
void FlashWindow(WindowHandle window);
// Covers the whole screen in the desktop's own resolution, or gives the window its former place back.
bool SetFullScreen(WindowHandle window, bool on);

// Size 0 x 0 when there is no such window.
Size GetClientSize(WindowHandle window);
Rect GetClientRect(WindowHandle window); // on the screen
uint32_t GetWindowStyle(WindowHandle window);
// The window that has the keyboard; 0 when it is another program's.
WindowHandle GetActiveWindow();

// The first screen, in pixels.
Size GetScreenSize();
// Where a client area of this size begins that stands in its middle. With several screens it need not begin at 0, 0.
Point CentreOnScreen(Size size);
// Dots an inch of the window's screen, across and down.
Size GetWindowDpi(WindowHandle window);

} // namespace platform
