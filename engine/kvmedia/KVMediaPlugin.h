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

// Creates the video players, and updates them in the main window's message loop. Main thread only.
class KVMediaPlugin final : public win32::IPlugin {
public:
    static const std::shared_ptr<KVMediaPlugin> &Instance();
    KVMediaPlugin();
    ~KVMediaPlugin() override;

    // Only the caller keeps the players alive. The second function returns null if the player's window cannot be
    // created.
    std::shared_ptr<VideoPlayerTextured> CreateTexturedPlayer();
    std::shared_ptr<VideoPlayerWindowed> CreateWindowedPlayer();
    // Opens a dialog. The user's choice arrives as a media event. False if the dialog is already open.
    bool StartPickVideo();
    // Closes the dialog, and the files of all players. After this no thread is running, even if scripts still hold
    // players.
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
