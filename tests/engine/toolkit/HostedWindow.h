#pragma once

#include "engine/toolkit/Win32Window.h"

#include <gtest/gtest.h>

namespace kivo::toolkit {

// A window like that of the client, which a host creates with its own window procedure.
class HostedWindow {
public:
    ~HostedWindow() {
        window.Shutdown();
        if (platform::IsWindow(handle)) platform::DestroyWindow(handle);
        platform::UnregisterWindowClass(kClassName);
        while (platform::TakeMessage()) {
        }
    }

    enum class Procedure { Hosts, Toolkits };
    void Open(const WindowParams &params, Procedure procedure = Procedure::Hosts) {
        ASSERT_TRUE(window.Init(params));
        window.SetMain(true);
        platform::WindowClass windowClass;
        uint32_t style = 0;
        platform::Rect client;
        window.OnPreCreate(windowClass, style, client);
        windowClass.name = kClassName;
        if (procedure == Procedure::Hosts) windowClass.procedure = HostProc;
        ASSERT_TRUE(platform::RegisterWindowClass(windowClass));
        handle = platform::CreateWindow(kClassName, "Game", style, client);
        ASSERT_NE(handle, 0);
        window.Attach(handle);
    }

    Win32Window window;
    platform::WindowHandle handle = 0;

private:
    static constexpr const char *kClassName = "Host";

    static intptr_t HostProc(platform::WindowHandle handle, uint32_t id, uintptr_t wParam, intptr_t lParam) {
        Win32Window *window = Win32Window::FindWindowByHandle(handle);
        if (window && window->WndProc(id, wParam, lParam)) return 0;
        return platform::DefaultWindowProc(handle, id, wParam, lParam);
    }
};

} // namespace kivo::toolkit
