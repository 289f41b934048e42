#pragma once

#include "engine/toolkit/IPlugin.h"

#include <utility>
#include <vector>

namespace kivo::app {

enum class Orientation { LANDSCAPE, PORTRAIT };

// On the desktop the orientation is the shape of the main window's inside: upright when it is taller than wide. This
// watches it, and turns it. Main thread only.
class KVAppPlugin final : public win32::IPlugin {
public:
    Orientation CurrentOrientation() const;
    // Anything but the current one asks for the other. False for a square, and when there is no window yet.
    bool RequestOrientation(Orientation wanted);
    // What it has turned to since the last call.
    std::vector<Orientation> TakeAppEvents() { return std::exchange(turns_, {}); }

    const char *GetName() const override { return "app"; }
    bool OnMessage(const win32::AppParams &, platform::WindowHandle window, uint32_t message, uintptr_t,
                   intptr_t lParam) override;
    void OnExit(const win32::AppParams &, platform::WindowHandle) override {}
    void OnIdle(const win32::AppParams &, platform::WindowHandle) override {}
    void OnPostedMessage(const win32::AppParams &, platform::WindowHandle, const char *, int,
                         std::shared_ptr<void>) override {}

private:
    void FollowWindow();

    platform::WindowHandle window_{};
    bool isFirstSize_ = true;
    platform::Size size_{};
    std::vector<Orientation> turns_;
};

const std::shared_ptr<KVAppPlugin> &GetAppPlugin();

} // namespace kivo::app
