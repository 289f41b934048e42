#pragma once

#include "engine/game/loop/CppGame.h"
#include "engine/pyclient/DeadLoopWatchdog.h"
#include "engine/pyclient/GameFunction.h"
#include "engine/pyclient/PyGameUI.h"
#include "engine/render/IDeviceCallback.h"

namespace kivo::pyclient {

// A game that is written in scripts. Starts the scripts after the engine's modules, runs them in every frame, and ends
// them before the modules end. Events of the application, the window and the player call functions of the scripts'
// module `game`. All of these functions are optional.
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
    // If `game` has a function `close_query`, the scripts decide when the game ends.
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

    // CallIfRunning calls a function of `game` if scripts are running, CallIfStarted only after they have started the
    // game.
    template <class... Arguments>
    void CallIfRunning(const char *function, const char *format = "()", Arguments... arguments) {
        CallGame(python_, function, format, arguments...);
    }
    template <class... Arguments>
    void CallIfStarted(const char *function, const char *format = "()", Arguments... arguments) {
        if (IsStarted()) CallGame(python_, function, format, arguments...);
    }

    template <class Step>
    void Locked(Step step);
    void StartWatchdog();
    bool HasErrorHandler();

    python::IPython *python_ = nullptr; // null unless scripts are running
    PyGameUI ui_;
    DeviceCallback deviceCallback_;
    DeadLoopWatchdog watchdog_;
    std::string quickAction_;
    Reports undeliveredReports_;   // passed to the game in the next frame
    bool hasSearchFailed_ = false; // the search for on_error has failed: the game has no module, or a broken one
};

} // namespace kivo::pyclient
