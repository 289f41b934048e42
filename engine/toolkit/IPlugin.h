#pragma once

#include "platform/Window.h"

#include <cstdint>
#include <memory>
#include <string>

namespace kivo::win32 {

// What the main window is made from.
struct AppParams {
    std::string commandLine; // without the program's name
    std::string title;
    platform::Rect client; // where the window's inside lies on the screen
    bool resizable = false;
};

// A part of the program that hears the main window's messages and has a turn in every pass of the message loop.
// Main thread only.
class IPlugin {
public:
    virtual ~IPlugin() = default;
    // The loop has ended; the window still stands.
    virtual void OnExit(const AppParams &params, platform::WindowHandle window) = 0;
    // A pass in which no message waited.
    virtual void OnIdle(const AppParams &params, platform::WindowHandle window) = 0;
    // True: the message needs no default treatment. Every plug-in gets every message all the same.
    virtual bool OnMessage(const AppParams &params, platform::WindowHandle window, uint32_t message, uintptr_t wParam,
                           intptr_t lParam) = 0;
    // What PluginHost::PostPluginMessage sent, possibly from another thread.
    virtual void OnPostedMessage(const AppParams &params, platform::WindowHandle window, const char *name, int id,
                                 std::shared_ptr<void> payload) = 0;
    virtual const char *GetName() const = 0;
    // Before the window is made; may change how it will be. Its name and procedure are the host's.
    virtual void OnPreCreate(const AppParams &, platform::WindowClass &, uint32_t & /*style*/,
                             platform::Rect & /*client*/) {}
};

} // namespace kivo::win32
