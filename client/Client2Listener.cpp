#include "client/Client2Listener.h"

#include "client/Client2.h"
#include "engine/audio/IAudio.h"
#include "engine/common/log/DebugPrintf.h"
#include "engine/common/log/LogPrint.h"
#include "engine/device/RenderThread.h"
#include "engine/pyclient/PyGame.h"
#include "engine/toolkit/InputClock.h"
#include "engine/voice/IVoice.h"

namespace kivo::client {

using toolkit::KivoApp;

bool Client2Listener::Fail(KivoApp &app) {
    common::DebugPrintf("Failed to Initialize Engine!");
    client_.Shutdown();
    app.Quit();
    return false;
}

bool Client2Listener::OnCreate(KivoApp &app) {
    static pyclient::PyGame game;
    return client_.Create(game, app) || Fail(app);
}

bool Client2Listener::OnStart(KivoApp &app) { return client_.GetGame()->Startup() || Fail(app); }

void Client2Listener::OnDestroy(KivoApp &) {
    if (!client_.GetGame()->IsStarted()) common::LogError("Failed to init engine!");
    client_.GetGame()->Shutdown();
}

static void SetSoundActive(bool active) {
    audio::IAudio *audio = common::g_interfaces.audio;
    if (audio && audio->IsInitialized()) audio->SetAppActive(active);
}

void Client2Listener::OnPause(KivoApp &) {
    client_.GetGame()->Pause();
    device::FlushRenderCommands(); // the last frame still gets on the screen
    SetSoundActive(false);
}

void Client2Listener::OnResume(KivoApp &) {
    toolkit::InputClock::Instance().Touch();
    client_.GetGame()->Resume();
    SetSoundActive(true);
}

void Client2Listener::OnEnterBackground(KivoApp &) { client_.GetGame()->EnterBackground(); }

void Client2Listener::OnRegisterPushService(KivoApp &, const std::string &token, const std::string &error) {
    client_.GetGame()->OnRegisterPushService(token.c_str(), error.c_str());
}

void Client2Listener::OnNetworkChanged(KivoApp &, int before, int now) {
    client_.GetGame()->OnNetworkChanged(before, now);
}

void Client2Listener::OnLocationUpdated(const toolkit::LocationInfo &location) {
    client_.GetGame()->OnLocationUpdated(location);
}

void Client2Listener::OnMemoryWarning(KivoApp &) { client_.GetGame()->OnMemoryWarning(); }

void Client2Listener::OnQuickActions(KivoApp &, const std::string &action, int value) {
    client_.GetGame()->OnQuickActions(action.c_str(), value);
}

void Client2Listener::OnActivate(bool active) { client_.GetGame()->OnActivated(active); }

void Client2Listener::OnClose(int window) {
    bool isMain = client_.GetMainWindow() && client_.GetMainWindow()->GetNativeHandle() == window;
    if (isMain)
        client_.GetGame()->OnCloseQuery();
    else
        client_.GetGame()->OnCloseWindow(window);
}

void Client2Listener::OnVoiceNotify(int value) {
    voice::IVoice *voice = common::g_interfaces.voice;
    if (auto callback = voice ? voice->GetPlayStateCallback() : nullptr) callback(value, 0);
}

void Client2Listener::OnScreenShot(const std::string &path) { client_.GetGame()->OnScreenShot(path.c_str()); }

} // namespace kivo::client
