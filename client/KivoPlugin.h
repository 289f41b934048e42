#pragma once

#include "engine/toolkit/IPlugin.h"
#include "engine/toolkit/Win32App.h"
#include "engine/toolkit/dialogs/DesktopDialogs.h"

namespace kivo::client {

// The engine as a plug-in: it is built before the main window, started with it, and has a frame in every idle pass.
class KivoPlugin final : public win32::IPlugin {
public:
    // There is one once the window is about to be created.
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
