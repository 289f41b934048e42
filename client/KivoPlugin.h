#pragma once

#include "engine/toolkit/IPlugin.h"
#include "engine/toolkit/Win32App.h"
#include "engine/toolkit/dialogs/DesktopDialogs.h"

namespace kivo::client {

// The plug-in that runs the engine. It is created before the main window, starts the game when the window is created,
// and runs a frame in every idle pass of the message loop.
class KivoPlugin final : public win32::IPlugin {
public:
    // Null until the main window is about to be created.
    toolkit::Win32App *GetApp() const { return app_.get(); }

    void OnExit(const win32::AppParams &params, platform::WindowHandle window) override;
    void OnIdle(const win32::AppParams &params, platform::WindowHandle window) override;
    bool OnMessage(const win32::AppParams &params, platform::WindowHandle window, uint32_t message, uintptr_t wParam,
                   intptr_t lParam) override;
    void OnPostedMessage(const win32::AppParams &, platform::WindowHandle, const char *, int,
                         std::shared_ptr<void>) override {}
    const char *GetName() const override { return "Kivo"; }
    void OnPreCreate(const win32::AppParams &params, platform::WindowClass &windowClass, uint32_t &style,
                     platform::Rect &client) override;

private:
    std::unique_ptr<toolkit::Win32App> app_;
    std::optional<toolkit::DesktopDialogs> dialogs_;
};

} // namespace kivo::client
