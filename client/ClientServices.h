#pragma once

#include "client/Ime.h"
#include "engine/toolkit/Win32AddWindow.h"
#include "engine/toolkit/Win32App.h"
#include "engine/toolkit/Win32Input.h"

namespace kivo::client {

// Implements the part of IClient that only forwards to the application, the main window and the input.
class ClientServices : public IClient {
public:
    bool SetWindowTitle(const char *title) override { return window_->SetTitle(title); }
    void SetWindowIcon(const char *) override {}
    void ModifyWindowStyle(uint32_t, uint32_t) override {}
    void ShowWindow(bool) override {}
    void GetWindowPos(int &x, int &y) const override {
        x = window_->GetParams().x;
        y = window_->GetParams().y;
    }
    toolkit::Win32Window *GetMainWindow() const override { return window_.get(); }
    // Returns a window of the main window's size, centered on the screen. Null on failure.
    toolkit::Win32AddWindow *CreateAddWindow() override {
        const platform::Size size = platform::GetClientSize(window_->GetNativeHandle());
        const platform::Point corner = platform::CenterOnScreen(size);
        auto window = std::make_unique<toolkit::Win32AddWindow>();
        const bool isReady = window->Init({.title = "AddWindow",
                                           .width = size.width,
                                           .height = size.height,
                                           .x = corner.x,
                                           .y = corner.y,
                                           .flags = toolkit::WindowFlag::Visible | toolkit::WindowFlag::Resizable});
        return isReady ? window.release() : nullptr;
    }
    void DestroyAddWindow(toolkit::Win32AddWindow *window) override { delete window; }
    void SetFrameInterval(int interval) override { window_->SetFrameInterval(interval); }
    int GetFrameInterval() const override { return window_->GetFrameInterval(); }

    bool IsKeyDown(int key) const override { return toolkit::Win32Input::IsKeyDown(key); }
    bool IsKeyOn(int key) const override { return toolkit::Win32Input::IsKeyOn(key); }
    void SetSysCursor(const char *path) override { window_->SetSysCursor(path); }
    void ShowSysMouse(bool show) override { window_->ShowSysMouse(show); }
    IIme &GetIme() override { return ime_; }
    bool SetClipboardText(const char *text) override { return app_->SetClipboardText(text); }
    std::string GetClipboardText() const override {
        std::string text;
        app_->GetClipboardText(text);
        return text;
    }

    bool ActivateAccelerometer(bool enable, float interval) override {
        return window_->ActivateAccelerometer(enable, interval);
    }
    bool ActivateGyroscope(bool enable, float interval) override {
        return window_->ActivateGyroscope(enable, interval);
    }
    const float *GetAcceleration() const override { return window_->GetAcceleration(); }
    const float *GetGyroscopeRotation() const override { return window_->GetGyroscopeRotation(); }
    void StartVibrate(int milliseconds) override { app_->StartVibrate(milliseconds); }
    void StopVibrate() override { app_->StopVibrate(); }
    bool StartUpdatingLocation() override { return app_->StartUpdatingLocation(); }
    void StopUpdatingLocation() override { app_->StopUpdatingLocation(); }
    void OpenLocationSetting() override { app_->OpenLocationSetting(); }

    std::string GetUdid() const override { return app_->GetUdid(); }
    std::vector<std::string> GetIpInfos() const override { return app_->GetIpInfos(); }
    std::string GetMacAddress() const override { return app_->GetMacAddress(); }
    std::string GetUniversalLogInfo() const override { return app_->GetUniversalLogInfo(); }
    int GetNetworkType() const override { return app_->GetNetworkType(); }
    float GetBatteryLevel() const override { return app_->GetBatteryLevel(); }
    bool IsRunningOnEmulator() const override { return app_->IsRunningOnEmulator(); }
    std::string GetCountryCode() const override { return app_->GetCountryCode(); }
    std::string GetAppName() const override { return app_->GetAppName(); }
    std::string GetDistroId() const override { return app_->GetDistroId(); }
    std::string GetInfoPlist(const char *key) const override { return app_->GetInfoPlist(key); }
    bool Restart() override { return app_->Restart(); }
    void SetKeepScreenOn(bool on) override { app_->SetKeepScreenOn(on); }
    void SaveImageToAlbum(const char *path) override { app_->SaveImageToAlbum(path); }

    int ScheduleNotice(int delaySeconds, int badge, const char *text, const char *sound) override {
        return app_->ScheduleNotice(delaySeconds, badge, text, sound);
    }
    bool CancelNotice(int id) override { return app_->CancelNotice(id); }
    void RequestPushService() override { app_->RequestPushService(); }
    void CancelAllNotifications() override { app_->CancelAllNotifications(); }

    bool OpenUrl(const char *url) override { return app_->OpenUrl(url); }
    void OpenWebView(const char *url) override { app_->OpenWebView(url); }
    void RemoveWebView() override { app_->RemoveWebView(); }
    void SetWebViewUrlCallback(std::shared_ptr<toolkit::UrlCallback> callback) override {
        app_->SetWebViewUrlCallback(std::move(callback));
    }
    void OpenGmWebView(const char *roleId) override { app_->OpenGmWebView(roleId); }
    void ShowGmFloatButton(bool show, const char *roleId, const char *message) override {
        app_->ShowGmFloatButton(show, roleId, message);
    }
    void SetCarelinkToken(const char *token) override { app_->SetCarelinkToken(token); }

    void SetDumpGame(const char *text) override { app_->SetDumpGame(text); }
    void SetDumpBasicInfo(const char *text) override { app_->SetDumpBasicInfo(text); }
    void SetDumpUserDesc(const char *text) override { app_->SetDumpUserDesc(text); }
    void SetDumpGameVersion(const char *text) override { app_->SetDumpGameVersion(text); }
    void SetDumpInfo(const char *key, const char *value) override { app_->SetDumpInfo(key, value); }
    void PostScriptError(const char *identity, const char *content) override {
        app_->PostScriptError(identity, content);
    }
    void PostSnagwellMessage(const char *title, const char *message) override {
        app_->PostSnagwellMessage(title, message);
    }
    std::string GetSnagwellDeviceInfo(const char *name) const override { return app_->GetSnagwellDeviceInfo(name); }

    bool StartScreenRecording() override { return app_->StartScreenRecording(); }
    bool StopScreenRecording() override { return app_->StopScreenRecording(); }
    bool StartBroadcastLive(bool microphone, bool camera) override {
        return app_->StartBroadcastLive(microphone, camera);
    }
    bool StopBroadcastLive() override { return app_->StopBroadcastLive(); }
    bool IsSupportBroadcastLive() const override { return app_->IsSupportBroadcastLive(); }
    bool IsMicInBroadcastLiveEnabled() const override { return app_->IsMicInBroadcastLiveEnabled(); }
    bool IsCamInBroadcastLiveEnabled() const override { return app_->IsCamInBroadcastLiveEnabled(); }
    void EnableMicInBroadcastLive(bool enable) override { app_->EnableMicInBroadcastLive(enable); }
    void EnableCamInBroadcastLive(bool enable) override { app_->EnableCamInBroadcastLive(enable); }

    void SetCoreSpotlightDomainIdentifier(const char *identifier) override {
        app_->SetCoreSpotlightDomainIdentifier(identifier);
    }
    bool AddCoreSpotlight(const SearchItem &item) override { return app_->AddCoreSpotlight(item); }
    void RemoveCoreSpotlightWithDomainIdentifier(const char *identifier) override {
        app_->RemoveCoreSpotlightWithDomainIdentifier(identifier);
    }
    void RemoveCoreSpotlightWithUniqueIdentifier(const char *identifier) override {
        app_->RemoveCoreSpotlightWithUniqueIdentifier(identifier);
    }
    void RemoveAllCoreSpotlight() override { app_->RemoveAllCoreSpotlight(); }
    void SetUserActivityType(const char *type) override { app_->SetUserActivityType(type); }
    bool SetUserActivity(const SearchItem &activity) override { return app_->SetUserActivity(activity); }

protected:
    std::shared_ptr<toolkit::Win32Window> window_ = std::make_shared<toolkit::Win32Window>();
    toolkit::KivoApp *app_ = nullptr; // null until Client2::Create

private:
    Ime ime_;
};

} // namespace kivo::client
