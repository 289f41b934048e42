#include "client/KivoPlugin.h"

#include "client/Client2.h"
#include "client/Client2Listener.h"

namespace kivo::client {

void KivoPlugin::OnPreCreate(const win32::AppParams &params, platform::WindowClass &windowClass, uint32_t &style,
                             platform::Rect &client) {
    app_ = std::make_unique<toolkit::Win32App>(params.commandLine);
    auto listener = std::make_shared<Client2Listener>(Client2::Instance());
    app_->SetAppEventListener(listener);
    listener->OnCreate(*app_);
    // There is no window if OnCreate failed. The quit message is already posted then.
    if (auto *window = Client2::Instance().GetMainWindow()) window->OnPreCreate(windowClass, style, client);
}

bool KivoPlugin::OnMessage(const win32::AppParams &, platform::WindowHandle handle, uint32_t message, uintptr_t wParam,
                           intptr_t lParam) {
    toolkit::Win32Window *window = Client2::Instance().GetMainWindow();
    if (!window) return false;
    if (message != platform::message::Create) return window->WndProc(message, wParam, lParam);
    window->Attach(handle);
    dialogs_.emplace();
    return app_->GetAppEventListener()->OnStart(*app_);
}

void KivoPlugin::OnIdle(const win32::AppParams &, platform::WindowHandle) {
    toolkit::Win32Window *window = Client2::Instance().GetMainWindow();
    if (!window) return;
    if (auto listener = window->GetWindowListener()) listener->OnUpdate(*window);
}

void KivoPlugin::OnExit(const win32::AppParams &, platform::WindowHandle) {
    dialogs_.reset();
    // The callbacks may belong to scripts, so release them before the game shuts down.
    if (auto *window = Client2::Instance().GetMainWindow()) window->DropDialogCallbacks();
    app_->GetAppEventListener()->OnDestroy(*app_);
    Client2::Instance().Shutdown();
}

} // namespace kivo::client
