#pragma once

#include "engine/common/CommonSettings.h"
#include "engine/game/IGame.h"
#include "engine/game/files/GameFileSystems.h"
#include "engine/game/loader/AsyncLoader.h"
#include "engine/game/loop/EventQueue.h"
#include "engine/game/loop/GameFrameLoop.h"
#include "engine/game/loop/GameLoader.h"

#include <atomic>
#include <functional>
#include <memory>
#include <optional>
#include <string>

namespace kivo::toolkit {
class KivoWindow;
struct LocationInfo;
} // namespace kivo::toolkit
namespace platform {
struct Rect;
}

namespace kivo::game {

class InputHandler2;

// The parameters with which the client starts the game.
struct GameParams {
    std::shared_ptr<toolkit::KivoWindow> window;
    std::string startArgument; // for the scripts' init.init
    std::shared_ptr<utils::XmlDoc> config;
    std::unique_ptr<GameLoader> loader;
    IEventRecorder *recorder = nullptr; // null: nothing is recorded
    std::string currentDir;
    std::string exeDir;
    std::string exeName;
    std::function<void()> onExit;
    std::function<void(int width, int height, bool fullScreen)> onResolution;
};

// Messages that the game posts to its window's listener.
enum class GameMessage {
    ErrorHint = 4,    // payload: std::string, for the title
    StartResult = 16, // payload: bool
};

// The core of the game: start and shutdown of its services, events, and the timing of frames. There is one instance,
// which lives until the process ends. CppGame adds the modules.
class Game : public IGame, private GameFrameLoop::Stage {
public:
    Game();
    // Returns the only instance, whatever its class is. Null before it has been created.
    static Game *Current();

    virtual void SetParams(GameParams params);
    // Starts everything, or returns false. Afterwards the first frame is due.
    bool Startup();
    bool IsStarted() const { return started_; }
    // May be called in any state, even after a failed start.
    virtual void Shutdown();
    GameFrameLoop &GetFrameLoop() { return loop_; }

    bool SetFrameRate(int framesPerSecond) override { return loop_.SetFrameRate(framesPerSecond); }
    int GetFrameRate() const override { return loop_.GetFrameRate(); }
    bool SetSleepFrame(int n) override;
    int GetFrameCount() const override { return loop_.GetFrameCount(); }
    int GetLogicFrameCount() const override { return loop_.GetLogicFrameCount(); }
    int GetDisplayFrameCount() const override { return loop_.GetDisplayFrameCount(); }
    int GetPausedFrameCount() const override { return loop_.GetPausedFrameCount(); }
    void StopWorldRender(bool stop) override { rendersWorld_ = !stop; }

    double GetFrameDelta() const override { return loop_.GetFrameLength(); }
    double GetFrameClock() const override { return loop_.GetFrameClock(); }
    uint32_t GetTime() override;
    void SetSceneDeltaTime(float milliseconds) override { loop_.SetSceneDeltaTime(milliseconds); }
    void AddFrameTimeControl(IFrameTimeControl *control) override { loop_.AddFrameTimeControl(control); }
    void SetGlobalSpeedRate(float rate, int index) override { loop_.SetSpeedRate(rate, index); }
    void SetSlowMotion(float rate) override { loop_.SetSlowMotion(rate); }
    float GetGlobalSpeedRate() const override { return loop_.GetSpeedRate(); }
    void SetDelayExecSpeedRate(float rate) override { delayExecSpeedRate_ = rate; }
    float GetDelayExecSpeedRate() const override { return delayExecSpeedRate_; }

    uint32_t RegisterEvent(common::IEvent *event) override { return events_.Register(event); }
    common::IEvent *GetEvent(uint32_t id) const override { return events_.Get(id); }
    void RemoveEvent(common::IEvent *event) override { events_.Remove(event); }
    void CancelDelayExec(uint32_t id) override { events_.Remove(id); }
    void CancelAllDelayExec() override { events_.RemoveAll(); }
    void RemoveEvents(const void *object) override;
    common::IEvent *FindEvent(const void *callable) override;
    void QueryEvents(const void *object, IQuery &query) override;
    int NextSerial() override { return serial_++; }

    const RenderSettings &GetRenderSettings() const override { return settings_; }
    bool SetResolution(const RenderSettings &) override { return false; }
    void GetWindowDpi(int &x, int &y) const override;

    void ShowErrorHint(bool show) override { showErrorHint_ = show; }
    void SetDpPrimNum(int drawCalls, int primitives) override;
    int GetDpNum() const override { return drawCalls_; }
    int GetPrimNum() const override { return primitives_; }

    void PostError(const char *) override { Count(errors_); }
    void PostWarning(const char *) override { Count(warnings_); }
    void PostDeprecated(const char *) override { Count(deprecated_); }

    RecordMode GetRecordMode() const override { return recorder_->GetMode(); }
    void FinishRecord() override;
    void SetGameVersion(int version) override { recorder_->SetGameVersion(version); }

    const char *GetCurrentDir() const override { return params_.currentDir.c_str(); }
    const char *GetExePath() const override { return params_.exeDir.c_str(); }
    const char *GetExeName() const override { return params_.exeName.c_str(); }
    const char *GetScriptRoot() const override { return scriptRoot_.c_str(); }
    void SetPlayerInfo(const char *text) override { playerInfo_ = text ? text : ""; }
    const char *GetPlayerInfo() const override { return playerInfo_.c_str(); }
    void SetQuickActionText(const char *) override {}
    const char *GetQuickActionText() const override { return ""; }
    utils::XmlDoc *GetConfig() const override { return params_.config.get(); }

    void QueueScriptCommand(const char *) override {}
    void BeginScriptCall() override {}
    void EndScriptCall() override {}

    void Exit() override;
    void Pause() override { loop_.Pause(); }
    void Resume() override { loop_.Resume(); }
    void EnterBackground() override { loop_.CountPausedFrames(); }
    void SetPausedExitTime(int seconds) override;

    // Notifications from the application. The derived class for scripts passes them on.
    virtual void OnRegisterPushService(const char * /*token*/, const char * /*error*/) {}
    virtual void OnNetworkChanged(int /*before*/, int /*now*/) {}
    virtual void OnQuickActions(const char * /*action*/, int /*value*/) {}
    virtual void OnLocationUpdated(const toolkit::LocationInfo &) {}
    virtual void OnMemoryWarning() {}
    virtual void OnCarelinkTokenOverdue() {}
    virtual void OnGmWebWillClose() {}
    virtual void OnActivated(bool /*active*/) {}
    virtual void OnSizeMoveChange(uint32_t /*end*/, uint32_t /*wParam*/, uint32_t /*lParam*/) {}
    virtual void OnMouseEnterLeave(bool enter);
    virtual void OnCloseQuery() { Exit(); }
    virtual void OnCloseWindow(int /*window*/) {}
    virtual void OnScreenShot(const char * /*path*/) {}
    virtual void OnWindowResize(int /*width*/, int /*height*/) {}
    virtual void OnDesktopResized(int /*width*/, int /*height*/) {}
    virtual void OnDesktopWorkAreaChanged(const platform::Rect &) {}

protected:
    void FinishLastFrame() override {}
    void Tick(float milliseconds) override;
    void Render(float) override {}
    virtual void ProcessEvents() { events_.Process(); }
    // Called after the modules have started.
    virtual bool InitGame() { return true; }
    virtual void OnStarted();

    struct Counts {
        int errors;
        int warnings;
        int deprecated;
    };
    // Returns nothing if there were no reports since the last call.
    std::optional<Counts> TakeNewCounts();

    void PostToWindow(GameMessage message, std::shared_ptr<void> payload);

    GameParams params_;
    IEventRecorder *recorder_;
    std::shared_ptr<InputHandler2> input_; // the window's listener
    GameFrameLoop loop_{*this};
    RenderSettings settings_;
    common::CommonSettings commonSettings_;
    bool rendersWorld_ = true;
    bool showErrorHint_ = true;

private:
    bool Init();
    void CheckPausedExit() override;
    void Count(std::atomic<int> &counter);

    GameFileSystems fileSystems_;
    AsyncLoader asyncLoader_{loop_.GetLogicFrameCount()};
    std::string scriptRoot_;
    EventQueue events_;
    bool started_ = false;
    int serial_ = 0;
    float delayExecSpeedRate_ = 1;
    int pausedExitFrames_ = -1; // -1: never
    int drawCalls_ = 0;
    int primitives_ = 0;
    std::atomic<int> errors_ = 0;
    std::atomic<int> warnings_ = 0;
    std::atomic<int> deprecated_ = 0;
    std::atomic<bool> newCounts_ = false;
    std::string playerInfo_;
};

} // namespace kivo::game
