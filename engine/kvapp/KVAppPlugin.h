#pragma once

#include "engine/toolkit/IPlugin.h"

#include <utility>
#include <vector>

namespace kivo::app {

enum class Orientation { LANDSCAPE, PORTRAIT };

// On the desktop, the orientation is the shape of the main window's client area: portrait if it is higher than wide.
// This class watches and changes it. Main thread only.
class KVAppPlugin final : public win32::IPlugin {
public:
    Orientation CurrentOrientation() const;
    // If `wanted` is not the current orientation, changes to the other one. False if the window is square, or does not
    // exist yet.
    bool RequestOrientation(Orientation wanted);
    // Returns the orientations to which the window has changed since the last call.
    std::vector<Orientation> TakeAppEvents() { return std::exchange(turns_, {}); }

    const char *GetName() const override { return "app"; }
    bool OnMessage(const win32::AppParams &, platform::WindowHandle window, uint32_t message, uintptr_t,
                   intptr_t lParam) override;
    void OnExit(const win32::AppParams &, platform::WindowHandle) override {}
    void OnIdle(const win32::AppParams &, platform::WindowHandle) override {}
    void OnPostedMessage(const win32::AppParams &, platform::WindowHandle, const char *, int,
                         std::shared_ptr<void>) override {}

private:
    void AdoptWindowSize();

    platform::WindowHandle window_{};
    bool isFirstSize_ = true;
    platform::Size size_{};
    std::vector<Orientation> turns_;
};

const std::shared_ptr<KVAppPlugin> &GetAppPlugin();

} // namespace kivo::app
