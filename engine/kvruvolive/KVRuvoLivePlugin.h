/*
 * Supplies a window plugin whose handlers are empty, with OnMessage returning false for every
 * message. GetRuvoLivePlugin creates one shared object on its first call and then returns a
 * reference to the same pointer, so a caller that copies it shares the ownership.
 */
#pragma once

#include "engine/toolkit/IPlugin.h"

namespace kivo::ruvolive {

// Does nothing, because the desktop's players do not need the main window.
class KVRuvoLivePlugin final : public win32::IPlugin {
public:
    const char *GetName() const override { return "ruvolive"; }
    bool OnMessage(const win32::AppParams &, platform::WindowHandle, uint32_t, uintptr_t, intptr_t) override {
        return false;
    }
    void OnExit(const win32::AppParams &, platform::WindowHandle) override {}
    void OnIdle(const win32::AppParams &, platform::WindowHandle) override {}
    void OnPostedMessage(const win32::AppParams &, platform::WindowHandle, const char *, int,
                         std::shared_ptr<void>) override {}
};

inline const std::shared_ptr<KVRuvoLivePlugin> &GetRuvoLivePlugin() {
    static const auto plugin = std::make_shared<KVRuvoLivePlugin>();
    return plugin;
}

} // namespace kivo::ruvolive
