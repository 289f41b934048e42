#include "client/PluginHost.h"

#include "engine/common/log/DebugPrintf.h"

#include <utility>

namespace kivo::win32 {

PluginHost &PluginHost::Instance() {
    static PluginHost host;
    return host;
}

bool PluginHost::RegisterPlugin(const char *name, std::shared_ptr<IPlugin> plugin, bool delayed) {
    if (delayed) {
        std::lock_guard lock(delayedLock_);
        delayed_.try_emplace(name, std::move(plugin));
        return true;
    }
    std::lock_guard lock(lock_);
    bool isNew = plugins_.try_emplace(name, std::move(plugin)).second;
    if (!isNew) common::DebugPrintf("Failed to register plugin %s", name);
    return isNew;
}

std::shared_ptr<IPlugin> PluginHost::FindPlugin(const char *name) {
    std::lock_guard lock(lock_);
    auto found = plugins_.find(name);
    return found == plugins_.end() ? nullptr : found->second;
}

void PluginHost::PostPluginMessage(const char *name, int id, std::shared_ptr<void> payload) {
    messages_.Push({name, id, std::move(payload)});
}

void PluginHost::RegisterDelayedPlugins() {
    std::lock_guard lock(delayedLock_);
    plugins_.merge(delayed_);
    for (const auto &[name, plugin] : delayed_)
        common::DebugPrintf("Failed to register delayed plugin %s: duplicate.", name.c_str());
    delayed_.clear();
}

void PluginHost::OnIdle(const AppParams &params, platform::WindowHandle window) {
    RegisterDelayedPlugins();
    for (const PluginMessage &message : messages_.TakeAll()) {
        for (const auto &[name, plugin] : plugins_)
            plugin->OnPostedMessage(params, window, message.name.c_str(), message.id, message.payload);
    }
    for (const auto &[name, plugin] : plugins_) plugin->OnIdle(params, window);
}

bool PluginHost::BroadcastMessage(const AppParams &params, platform::WindowHandle window, uint32_t message,
                                  uintptr_t wParam, intptr_t lParam) {
    bool handled = false;
    for (const auto &[name, plugin] : plugins_) handled |= plugin->OnMessage(params, window, message, wParam, lParam);
    return handled;
}

void PluginHost::BroadcastPreCreate(const AppParams &params, platform::WindowClass &windowClass, uint32_t &style,
                                    platform::Rect &client) {
    for (const auto &[name, plugin] : plugins_) plugin->OnPreCreate(params, windowClass, style, client);
}

void PluginHost::BroadcastExit(const AppParams &params, platform::WindowHandle window) {
    for (const auto &[name, plugin] : plugins_) plugin->OnExit(params, window);
}

namespace {

constexpr char kClassName[] = "Win32Window";
constexpr uint32_t kStyle = platform::style::Popup | platform::style::ClipSiblings | platform::style::ClipChildren |
                            platform::style::Caption | platform::style::SystemMenu | platform::style::MinimizeBox;

const AppParams *s_params = nullptr; // for the window procedure

intptr_t WindowProc(platform::WindowHandle window, uint32_t message, uintptr_t wParam, intptr_t lParam) {
    if (message == platform::message::Destroy) {
        platform::PostQuitMessage(0);
        return 0;
    }
    if (PluginHost::Instance().BroadcastMessage(*s_params, window, message, wParam, lParam)) return 0;
    return platform::DefaultWindowProc(window, message, wParam, lParam);
}

// Returns with the host's lock held.
void RunMessageLoop(PluginHost &host, platform::WindowHandle window) {
    // Messages whose handlers post further messages could keep the queue from ever being empty. So run an idle pass
    // after this many.
    constexpr int longestRun = 256;
    for (int run = 0;;) {
        host.Lock();
        const bool isCut = run == longestRun;
        if (isCut && platform::IsQuitPending()) return;
        auto message = isCut ? std::nullopt : platform::TakeMessage();
        if (message && message->id == platform::message::Quit) return;
        run = message ? run + 1 : 0;
        if (message)
            platform::DispatchMessage(*message);
        else
            host.OnIdle(*s_params, window);
        host.Unlock();
    }
}

} // namespace

int RunApplication(const AppParams &params) {
    s_params = &params;
    PluginHost &host = PluginHost::Instance();
    uint32_t style = kStyle | (params.resizable ? platform::style::SizingFrame : 0);
    platform::Rect client = params.client;
    platform::WindowClass windowClass;
    host.BroadcastPreCreate(params, windowClass, style, client);

    windowClass.name = kClassName;
    windowClass.procedure = WindowProc;
    if (!platform::RegisterWindowClass(windowClass)) {
        common::DebugPrintf("Failed to register window class");
        return -1;
    }
    platform::WindowHandle window = platform::CreateWindow(kClassName, params.title, style, client);
    if (!window) {
        common::DebugPrintf("Failed to create win32 window.");
        return -1;
    }
    platform::ShowWindow(window, platform::ShowCommand::Show);
    RunMessageLoop(host, window);
    host.BroadcastExit(params, window);
    host.Unlock();
    platform::DestroyWindow(window);
    platform::UnregisterWindowClass(kClassName);
    return 0;
}

} // namespace kivo::win32
