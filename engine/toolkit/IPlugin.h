#pragma once

#include "platform/Window.h"

#include <cstdint>
#include <memory>
#include <string>

namespace kivo::win32 {

// The parameters with which the main window is created.
struct AppParams {
    std::string commandLine; // without the program's name
    std::string title;
    platform::Rect client; // client area of the window, on the screen
    bool resizable = false;
};

// A part of the client that gets the main window's messages, and is called in every pass of the message loop. Main
// thread only.
class IPlugin {
public:
    virtual ~IPlugin() = default;
    // Called when the message loop has ended. The window still exists.
    virtual void OnExit(const AppParams &params, platform::WindowHandle window) = 0;
    // Called in each pass in which no message was waiting.
    virtual void OnIdle(const AppParams &params, platform::WindowHandle window) = 0;
    // Returns true if the message needs no default processing. All plug-ins get the message in any case.
    virtual bool OnMessage(const AppParams &params, platform::WindowHandle window, uint32_t message, uintptr_t wParam,
                           intptr_t lParam) = 0;
    // Called for a message from PluginHost::PostPluginMessage, which may come from another thread.
    virtual void OnPostedMessage(const AppParams &params, platform::WindowHandle window, const char *name, int id,
                                 std::shared_ptr<void> payload) = 0;
    virtual const char *GetName() const = 0;
    // Called before the window is created. May change the parameters, except for the name and the procedure of the
    // window class.
    virtual void OnPreCreate(const AppParams &, platform::WindowClass &, uint32_t & /*style*/,
                             platform::Rect & /*client*/) {}
};

} // namespace kivo::win32
