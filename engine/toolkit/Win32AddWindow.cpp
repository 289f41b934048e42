#include "engine/toolkit/Win32AddWindow.h"

#include "platform/WindowFrame.h"

#include <algorithm>

namespace kivo::toolkit {

static constexpr char kClassName[] = "AddWindow";

// Used in place of the toolkit's own procedure, which would enable click events for all windows.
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
    if (docked) platform::FixFrame(nativeHandle_);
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
    for (const auto window : {nativeHandle_, main->GetNativeHandle()}) platform::WatchFrame(window);
    const auto [left, top, right, bottom] = platform::GetFrameRect(main->GetNativeHandle());
    const platform::Rect bySide[] = {{left - size_, top, left, bottom},
                                     {right, top, right + size_, bottom},
                                     {left, top - size_, right, top},
                                     {left, bottom, right, bottom + size_}};
    platform::SetFrameRect(nativeHandle_, bySide[int(side_)]);
}

bool Win32AddWindow::WndProc(uint32_t message, uintptr_t wParam, intptr_t lParam) {
    if (message == platform::message::ExitSizeMove || message == platform::message::FrameChanged ||
        message == WindowMessage::MainWindowMoved)
        UpdateDockPosition();
    return Win32Window::WndProc(message, wParam, lParam);
}

} // namespace kivo::toolkit
