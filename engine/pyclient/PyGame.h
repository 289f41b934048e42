#pragma once

#include "engine/game/loop/CppGame.h"
#include "engine/pyclient/DeadLoopWatchdog.h"
#include "engine/pyclient/GameFunction.h"
#include "engine/pyclient/PyGameUI.h"
#include "engine/render/IDeviceCallback.h"

namespace kivo::pyclient {

// The game that scripts make: starts them after the modules, gives them their part of every frame and takes leave of
// them before the modules go. What the application, the window and the player do reaches functions of the scripts'
// module `game`, which need not have any of them.
class PyGame : public game::CppGame {
public:
    void QueueScriptCommand(const char *text) override;
    void SetQuickActionText(const char *text) override { quickAction_ = text; }
    const char *GetQuickActionText() const override { return quickAction_.c_str(); }
    void BeginScriptCall() override { watchdog_.BeginCall(); }
    void EndScriptCall() override { watchdog_.EndCall(); }

    void Pause() override;
    void Resume() override;
    void EnterBackground() override;

    void OnRegisterPushService(const char *token, const char *error) override;
    void OnNetworkChanged(int before, int now) override;
    void OnQuickActions(const char *action, int value) override;
    void OnLocationUpdated(const toolkit::LocationInfo &location) override;
    void OnMemoryWarning() override;
    void OnCarelinkTokenOverdue() override;
    void OnGmWebWillClose() override;
    void OnActivated(bool active) override;
    void OnSizeMoveChange(uint32_t end, uint32_t wParam, uint32_t lParam) override;
    void OnMouseEnterLeave(bool enter) override;
    // Scripts with a `close_query` decide themselves when the game ends.
    void OnCloseQuery() override;
    void OnCloseWindow(int window) override;
    void OnScreenShot(const char *path) override;
    void OnWindowResize(int width, int height) override;
    void OnDesktopResized(int width, int height) override;
    void OnDesktopWorkAreaChanged(const platform::Rect &area) override;

protected:
    bool InitGame() override;
    void OnStarted() override;
    void FinishLastFrame() override;
    void Tick(float milliseconds) override;
    bool InitScript() override;
    void ShutdownScript() override;
    void DeliverErrors() override;
    void UpdateScript() override;
    void PostLogic() override;
    void UpdateAudio() override;
    void PreWorldRender() override;
    void ComposeFrame(float milliseconds) override;
    void SavePicture(render::IRenderer &renderer) override;
    void PostWorldRender() override;
    common::IEvent *MakeCaptureEvent(common::AsyncData &task) override;

private:
    struct DeviceCallback final : render::IDeviceCallback {
        void OnDeviceLost() override;
        void OnDeviceReset() override;
    };

    // Told to scripts that run, and to scripts that have started the game.
    template <class... Arguments>
    void Tell(const char *function, const char *format = "()", Arguments... arguments) {
        CallGame(python_, function, format, arguments...);
    }
    template <class... Arguments>
    void TellStarted(const char *function, const char *format = "()", Arguments... arguments) {
        if (IsStarted()) CallGame(python_, function, format, arguments...);
    }

    template <class Step>
    void Locked(Step step);
    void StartWatchdog();
    bool HearsErrors();

    python::IPython *python_ = nullptr; // while scripts run
    PyGameUI ui_;
    DeviceCallback deviceCallback_;
    DeadLoopWatchdog watchdog_;
    std::string quickAction_;
    Reports heard_;               // the game is told of them in the next frame
    bool hasAskedInVain_ = false; // for on_error: the game has no module, or a broken one
};

} // namespace kivo::pyclient
