#pragma once

#include "engine/toolkit/IPlugin.h"

#include <vector>

namespace platform::dialog {
class FileDialog;
}

namespace kivo::media {

class VideoPlayerBase;
class VideoPlayerTextured;
class VideoPlayerWindowed;

// Makes the players, and drives those that still live from the main window's message loop. Main thread only.
class KVMediaPlugin final : public win32::IPlugin {
public:
    static const std::shared_ptr<KVMediaPlugin> &Instance();
    KVMediaPlugin();
    ~KVMediaPlugin() override;

    // The caller alone keeps them. The second is null when its window cannot be made.
    std::shared_ptr<VideoPlayerTextured> CreateTexturedPlayer();
    std::shared_ptr<VideoPlayerWindowed> CreateWindowedPlayer();
    // The user's choice comes as a media event. False while the dialog is still open.
    bool StartPickVideo();
    // Closes that dialog and every player's file: no thread runs after it, whatever the scripts still hold.
    void CloseAll();

    const char *GetName() const override { return "media"; }
    void OnIdle(const win32::AppParams &, platform::WindowHandle) override;
    bool OnMessage(const win32::AppParams &, platform::WindowHandle window, uint32_t message, uintptr_t,
                   intptr_t) override;
    void OnExit(const win32::AppParams &, platform::WindowHandle) override {}
    void OnPostedMessage(const win32::AppParams &, platform::WindowHandle, const char *, int,
                         std::shared_ptr<void>) override {}

private:
    void Add(std::weak_ptr<VideoPlayerBase> player);
    template <class Player, class Step>
    void ForEach(Step step);

    platform::WindowHandle window_ = 0;
    std::vector<std::weak_ptr<VideoPlayerBase>> players_;
    std::unique_ptr<platform::dialog::FileDialog> picker_;
};

} // namespace kivo::media
