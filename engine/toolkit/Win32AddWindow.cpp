#include "engine/toolkit/Win32AddWindow.h"

#include <utility>

#include <algorithm>

namespace kivo::toolkit {

static constexpr char kClassName[] = "AddWindow";

// The toolkit's own procedure would begin to tell clicks to all windows.
static intptr_t Procedure(platform::WindowHandle handle, uint32_t id, uintptr_t wParam, intptr_t lParam) {
    Win32Window *window = Win32Window::FindWindowByHandle(handle);
    if (window && window->WndProc(id, wParam, lParam)) return 0;
    return platform::DefaultWindowProc(handle, id, wParam, lParam);
}

bool Win32AddWindow::CreateNative(const WindowParams &params) {
    params_ = params;
    platform::WindowClass windowClass;
    uint32_t style;
    platform::Rect client;
    OnPreCreate(windowClass, style, client);
    windowClass.name = kClassName;
    windowClass.procedure = Procedure;
    platform::RegisterWindowClass(windowClass); // once for all of them
    platform::WindowHandle window = platform::CreateWindow(kClassName, params.title, style, client);
    if (!window) return false;
    Attach(window);
    return true;
}

void Win32AddWindow::DestroyNative() {
    const platform::WindowHandle window = nativeHandle_;
    Win32Window::DestroyNative();
    platform::DestroyWindow(window);
}

void Win32AddWindow::SetDocked(bool docked) {
    docked_ = docked;
    UpdateDockPosition();
}

void Win32AddWindow::SetDockSide(Side side) {
    side_ = side;
    UpdateDockPosition();
}

void Win32AddWindow::SetDockSize(int size) {
    constexpr int largest = 16384; // pixels
    size_ = std::clamp(size, -largest, largest);
    UpdateDockPosition();
}

void Win32AddWindow::UpdateDockPosition() {
    const Win32Window *main = docked_ ? FindMainWindow() : nullptr;
    if (!main) return;
    const platform::Rect beside = platform::GetClientRect(main->GetNativeHandle());
    const int width = beside.right - beside.left, height = beside.bottom - beside.top;
    const bool isUpright = side_ == Side::Left || side_ == Side::Right;
    const platform::Size size = isUpright ? platform::Size{size_, height} : platform::Size{width, size_};
    const platform::Point position = {side_ == Side::Left    ? beside.left - size_
                                      : side_ == Side::Right ? beside.right
                                                             : beside.left,
                                      side_ == Side::Top      ? beside.top - size_
                                      : side_ == Side::Bottom ? beside.bottom
                                                              : beside.top};
    platform::ResizeWindow(nativeHandle_, size);
    platform::MoveWindow(nativeHandle_, position);
}

bool Win32AddWindow::WndProc(uint32_t message, uintptr_t wParam, intptr_t lParam) {
    namespace id = platform::message;
    const Win32Window *main =
        mapsKeys_ && message >= id::KeyDown && message <= id::UniChar ? FindMainWindow() : nullptr;
    if (main) {
        platform::PostMessage(main->GetNativeHandle(), message, wParam, lParam);
        return true;
    }
    if (message == platform::message::ExitSizeMove || message == WindowMessage::MainWindowMoved) UpdateDockPosition();
    return Win32Window::WndProc(message, wParam, lParam);
}

} // namespace kivo::toolkit
