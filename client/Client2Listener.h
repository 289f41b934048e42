#pragma once

#include "engine/toolkit/IEventListeners.h"

namespace kivo::client {

class Client2;

// Listens to the application: starts and shuts down the game, and forwards system events to it.
class Client2Listener final
    : public foundation::Implements<Client2Listener, foundation::IBase, toolkit::IAppEventListener> {
public:
    static constexpr uint32_t kTypeId = 2000;
    static constexpr const char *kTypeName = "Client2Listener";

    explicit Client2Listener(Client2 &client) : client_(client) {}

    bool OnCreate(toolkit::KivoApp &app) override;
    bool OnStart(toolkit::KivoApp &app) override;
    void OnDestroy(toolkit::KivoApp &app) override;
    void OnPause(toolkit::KivoApp &app) override;
    void OnResume(toolkit::KivoApp &app) override;
    void OnEnterBackground(toolkit::KivoApp &app) override;
    void OnRegisterPushService(toolkit::KivoApp &app, const std::string &token, const std::string &error) override;
    void OnNetworkChanged(toolkit::KivoApp &app, int before, int now) override;
    void OnLocationUpdated(const toolkit::LocationInfo &location) override;
    void OnMemoryWarning(toolkit::KivoApp &app) override;
    void OnQuickActions(toolkit::KivoApp &app, const std::string &action, int value) override;
    void OnActivate(bool active) override;
    void OnClose(int window) override;
    void OnVoiceNotify(int value) override;
    void OnScreenShot(const std::string &path) override;

private:
    bool Fail(toolkit::KivoApp &app);

    Client2 &client_;
};

} // namespace kivo::client
