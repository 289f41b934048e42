#pragma once

#include "engine/common/module/IClient.h"
#include "engine/toolkit/IEventListeners.h"

#include <string_view>
#include <vector>

namespace kivo::toolkit {

// The application: how it was started, its message loop, and what the system can do for it. There is one per process.
// Functions that only work on hand-held devices return a neutral value here. Strings are UTF-8. Main thread only.
class KivoApp : public foundation::Implements<KivoApp> {
public:
    static constexpr uint32_t kTypeId = 6002;
    static constexpr const char *kTypeName = "KivoApp";

    KivoApp();
    explicit KivoApp(std::string_view commandLine);
    KivoApp(int argumentCount, const char *const *arguments); // the first is the program
    ~KivoApp() override;
    KivoApp(const KivoApp &) = delete;
    KivoApp &operator=(const KivoApp &) = delete;

    // The application that was created last. Null if it has been destroyed.
    static KivoApp *GetCurrent();

    void SetAppEventListener(std::shared_ptr<IAppEventListener> listener) { listener_ = std::move(listener); }
    std::shared_ptr<IAppEventListener> GetAppEventListener() const { return listener_; }

    // On by default. If off, windows do not pass gestures on to their listeners.
    void EnableGestures(bool enable) { gesturesEnabled_ = enable; }
    bool AreGesturesEnabled() const { return gesturesEnabled_; }

    const std::string &GetCommandLine() const { return commandLine_; }
    // The command line, split at spaces. Quotes have no special meaning.
    const std::vector<std::string> &GetArguments() const { return arguments_; }
    const std::string &GetCountryCode() const { return countryCode_; } // international dialing code, digits
    const std::string &GetAppName() const { return appName_; }         // file name of the program

    // Calls OnCreate, runs the message loop, and calls OnDestroy. Returns the loop's exit code, or -1 if it is already
    // running.
    int Run();
    virtual void Quit() = 0;

    virtual std::string GetUdid() = 0;
    virtual std::vector<std::string> GetIpInfos() = 0; // address and mask, or nothing
    virtual std::string GetMacAddress() { return {}; }
    virtual std::string GetUniversalLogInfo() = 0;
    virtual int GetNetworkType() { return -1; }
    virtual float GetBatteryLevel() { return 100; } // percent
    virtual bool IsRunningOnEmulator() { return true; }
    virtual std::string GetDistroId() { return {}; }
    virtual std::string GetInfoPlist(const char *) { return {}; }

    virtual bool OpenUrl(const char *url) = 0;
    virtual void OpenWebView(const char *url) = 0;
    virtual void RemoveWebView() = 0;
    virtual void SetWebViewUrlCallback(std::shared_ptr<UrlCallback>) {}
    virtual bool SetClipboardText(const char *text) = 0;
    // If the clipboard contains no text, returns false and leaves `text` unchanged.
    virtual bool GetClipboardText(std::string &text) = 0;
    // Ends the client, and starts it again with "--Restart" as the only argument. False if that fails.
    virtual bool Restart() { return false; }
    // Copies the file to the user's pictures. Returns 0, or the system's error number.
    virtual int SaveImageToAlbum(const char *path) = 0;

    virtual int ScheduleNotice(int, int, const char *, const char *) { return 0; }
    virtual bool CancelNotice(int) { return false; }
    virtual void RequestPushService() {}
    virtual void CancelAllNotifications() {}
    virtual void OpenGmWebView(const char *) {}
    virtual void ShowGmFloatButton(bool, const char *, const char *) {}
    virtual void SetCarelinkToken(const char *) {}
    virtual void StartVibrate(int) {}
    virtual void StopVibrate() {}
    virtual bool StartUpdatingLocation() { return false; }
    virtual void StopUpdatingLocation() {}
    virtual void OpenLocationSetting() {}
    virtual void SetKeepScreenOn(bool) {}

    virtual void SetDumpGame(const char *) {}
    virtual void SetDumpBasicInfo(const char *) {}
    virtual void SetDumpUserDesc(const char *) {}
    virtual void SetDumpInfo(const char *, const char *) {}
    virtual void SetDumpGameVersion(const char *) {}
    virtual void PostScriptError(const char *, const char *) {}
    virtual void PostSnagwellMessage(const char *, const char *) {}
    virtual std::string GetSnagwellDeviceInfo(const char *) { return {}; }

    virtual bool StartScreenRecording() { return false; }
    virtual bool StopScreenRecording() { return false; }
    virtual bool StartBroadcastLive(bool, bool) { return false; }
    virtual bool StopBroadcastLive() { return false; }
    virtual bool IsSupportBroadcastLive() { return false; }
    virtual bool IsMicInBroadcastLiveEnabled() { return false; }
    virtual bool IsCamInBroadcastLiveEnabled() { return false; }
    virtual void EnableMicInBroadcastLive(bool) {}
    virtual void EnableCamInBroadcastLive(bool) {}

    using SearchItem = client::IClient::SearchItem;
    virtual void SetCoreSpotlightDomainIdentifier(const char *) {}
    virtual bool AddCoreSpotlight(const SearchItem &) { return false; }
    virtual void RemoveCoreSpotlightWithDomainIdentifier(const char *) {}
    virtual void RemoveCoreSpotlightWithUniqueIdentifier(const char *) {}
    virtual void RemoveAllCoreSpotlight() {}
    virtual void SetUserActivityType(const char *) {}
    virtual bool SetUserActivity(const SearchItem &) { return false; }

protected:
    virtual int RunMessageLoop() = 0;

    std::string countryCode_;
    std::string appName_;

private:
    bool running_ = false;
    bool gesturesEnabled_ = true;
    std::shared_ptr<IAppEventListener> listener_;
    std::string commandLine_;
    std::vector<std::string> arguments_;
};

} // namespace kivo::toolkit
