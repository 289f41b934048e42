#pragma once

#include "engine/common/module/GlobalInterfaces.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace kivo::toolkit {
class KivoWindow;
class UrlCallback;
class Win32AddWindow;
} // namespace kivo::toolkit

namespace kivo::client {

class IIme {
public:
    virtual void Activate() = 0;
    virtual void Deactivate() = 0;

protected:
    ~IIme() = default;
};

// The functions of the platform for the engine and the scripts. Published as "IClient_1.26". Texts are UTF-8. If a
// platform does not support a function, it returns a neutral value (false, 0, or an empty text), never an error. Main
// thread only.
class IClient {
public:
    static IClient *&ServiceSlot() { return common::g_interfaces.client; }

    // The main window.
    virtual bool SetWindowTitle(const char *title) = 0;
    virtual void SetWindowIcon(const char *path) = 0;
    virtual void ModifyWindowStyle(uint32_t add, uint32_t remove) = 0;
    virtual void ShowWindow(bool show) = 0;
    virtual bool SetWindowPos(int x, int y) = 0;
    virtual void GetWindowPos(int &x, int &y) const = 0;
    virtual toolkit::KivoWindow *GetMainWindow() const = 0;
    virtual toolkit::Win32AddWindow *CreateAddWindow() = 0; // an additional window; null on failure
    virtual void DestroyAddWindow(toolkit::Win32AddWindow *window) = 0;
    virtual void SetFrameInterval(int interval) = 0;
    virtual int GetFrameInterval() const = 0;

    // Keys (with their Windows codes), mouse pointer, input method, and clipboard.
    virtual bool IsKeyDown(int key) const = 0;
    virtual bool IsKeyOn(int key) const = 0;
    virtual void SetSysCursor(const char *path) = 0;
    virtual void ShowSysMouse(bool show) = 0;
    virtual IIme &GetIme() = 0;
    virtual bool SetClipboardText(const char *text) = 0;
    virtual std::string GetClipboardText() const = 0;

    // Sensors. The interval is in seconds. The vectors have three elements, and are valid as long as the window.
    virtual bool ActivateAccelerometer(bool enable, float interval) = 0;
    virtual bool ActivateGyroscope(bool enable, float interval) = 0;
    virtual const float *GetAcceleration() const = 0;
    virtual const float *GetGyroscopeRotation() const = 0;
    virtual void StartVibrate(int milliseconds) = 0;
    virtual void StopVibrate() = 0;
    virtual bool StartUpdatingLocation() = 0;
    virtual void StopUpdatingLocation() = 0;
    virtual void OpenLocationSetting() = 0;

    // The device and the program.
    virtual std::string GetUdid() const = 0;
    virtual std::vector<std::string> GetIpInfos() const = 0; // address and mask, or nothing
    virtual std::string GetMacAddress() const = 0;
    virtual std::string GetUniversalLogInfo() const = 0;
    virtual int GetNetworkType() const = 0;
    virtual float GetBatteryLevel() const = 0; // percent
    virtual bool IsRunningOnEmulator() const = 0;
    virtual std::string GetCountryCode() const = 0;
    virtual std::string GetAppName() const = 0;
    virtual std::string GetDistroId() const = 0;
    virtual std::string GetInfoPlist(const char *key) const = 0;
    virtual bool Restart() = 0;
    virtual void SetKeepScreenOn(bool on) = 0;
    virtual void SaveImageToAlbum(const char *path) = 0;

    // Notifications.
    virtual int ScheduleNotice(int delaySeconds, int badge, const char *text, const char *sound) = 0;
    virtual bool CancelNotice(int id) = 0;
    virtual void RequestPushService() = 0;
    virtual void CancelAllNotifications() = 0;

    // Web pages and customer service.
    virtual bool OpenUrl(const char *url) = 0;
    virtual void OpenWebView(const char *url) = 0;
    virtual void RemoveWebView() = 0;
    virtual void SetWebViewUrlCallback(std::shared_ptr<toolkit::UrlCallback> callback) = 0;
    virtual void OpenGmWebView(const char *roleId) = 0;
    virtual void ShowGmFloatButton(bool show, const char *roleId, const char *message) = 0;
    virtual void SetCarelinkToken(const char *token) = 0;

    // Additional information for crash reports.
    virtual void SetDumpGame(const char *text) = 0;
    virtual void SetDumpBasicInfo(const char *text) = 0;
    virtual void SetDumpUserDesc(const char *text) = 0;
    virtual void SetDumpGameVersion(const char *text) = 0;
    virtual void SetDumpInfo(const char *key, const char *value) = 0;
    virtual void PostScriptError(const char *identity, const char *content) = 0;
    virtual void PostSnagwellMessage(const char *title, const char *message) = 0;
    virtual std::string GetSnagwellDeviceInfo(const char *name) const = 0;

    // Screen recording and broadcasting.
    virtual bool StartScreenRecording() = 0;
    virtual bool StopScreenRecording() = 0;
    virtual bool StartBroadcastLive(bool microphone, bool camera) = 0;
    virtual bool StopBroadcastLive() = 0;
    virtual bool IsSupportBroadcastLive() const = 0;
    virtual bool IsMicInBroadcastLiveEnabled() const = 0;
    virtual bool IsCamInBroadcastLiveEnabled() const = 0;
    virtual void EnableMicInBroadcastLive(bool enable) = 0;
    virtual void EnableCamInBroadcastLive(bool enable) = 0;

    // The system's search.
    struct SearchItem {
        const char *type;
        const char *title;
        const char *description;
        const char *image;
        const char *identifier; // for an activity: its user information
        const char *keywords;
    };
    virtual void SetCoreSpotlightDomainIdentifier(const char *identifier) = 0;
    virtual bool AddCoreSpotlight(const SearchItem &item) = 0;
    virtual void RemoveCoreSpotlightWithDomainIdentifier(const char *identifier) = 0;
    virtual void RemoveCoreSpotlightWithUniqueIdentifier(const char *identifier) = 0;
    virtual void RemoveAllCoreSpotlight() = 0;
    virtual void SetUserActivityType(const char *type) = 0;
    virtual bool SetUserActivity(const SearchItem &activity) = 0;

protected:
    ~IClient() = default;
};

} // namespace kivo::client
