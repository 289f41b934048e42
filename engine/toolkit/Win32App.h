#pragma once

#include "engine/toolkit/KivoApp.h"

namespace kivo::toolkit {

// The application on a desktop.
class Win32App : public foundation::Implements<Win32App, KivoApp> {
public:
    static constexpr uint32_t kTypeId = 6022;
    static constexpr const char *kTypeName = "Win32App";

    explicit Win32App(std::string_view commandLine);

    void Quit() override;
    // Hardware address of the first network adapter in use, as "0A-1B-2C-3D-4E-5F"; stays the same once found.
    std::string GetUdid() override;
    std::vector<std::string> GetIpInfos() override;
    std::string GetUniversalLogInfo() override;
    bool OpenUrl(const char *url) override;
    void OpenWebView(const char *url) override;
    void RemoveWebView() override;
    bool SetClipboardText(const char *text) override;
    bool GetClipboardText(std::string &text) override;
    bool Restart() override;
    int SaveImageToAlbum(const char *path) override;

    // Call this at the very end. After a Restart, the process continues as the next run. False if that cannot be
    // started.
    bool Relaunch();

protected:
    // Whenever no message is waiting, runs a frame of every window that is enabled for updates. Without windows, sleeps
    // until a message arrives.
    int RunMessageLoop() override;

private:
    const std::string folder_; // working directory at the start; scripts may change it
    bool isRestarted_ = false;
};

} // namespace kivo::toolkit
