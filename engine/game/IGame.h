#pragma once

#include "engine/common/IFrameClock.h"
#include "engine/common/log/ILogSink.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/loading/ITaskHost.h"

#include <cstdint>

namespace kivo::common {
class IEvent;
}
namespace kivo::utils {
class XmlDoc;
}

namespace kivo::game {

struct RenderSettings {
    int width = 800; // of the mode
    int height = 600;
    int clientWidth = 800; // of the window's inside; what scripts and UI see
    int clientHeight = 600;
    int colorDepth = 32;
    bool windowed = true;
    int multiSample = 0;
    bool verticalSync = true;

    bool operator==(const RenderSettings &) const = default;
};

// The game: its frame, its time, its events and what modules report to it. Published as "IGame_1.31".
// Main thread only, but for the three Post... operations.
class IGame : public IFrameClock, public common::ILogSink, public ITaskHost {
public:
    static IGame *&ServiceSlot() { return common::g_interfaces.game; }

    virtual ~IGame() = default;

    // Frames.
    virtual bool SetFrameRate(int framesPerSecond) = 0;
    virtual int GetFrameRate() const = 0;
    // Draws only every n-th frame; 0 draws them all.
    virtual bool SetSleepFrame(int n) = 0;
    virtual int GetFrameCount() const = 0;        // all frames
    virtual int GetLogicFrameCount() const = 0;   // what recording and replay count by
    virtual int GetDisplayFrameCount() const = 0; // frames drawn
    virtual int GetPausedFrameCount() const = 0;  // frames left out in the background
    virtual void StopWorldRender(bool stop) = 0;

    // Time, in milliseconds.
    virtual double GetFrameDelta() const = 0;
    // Since the program began; recorded and replayed. Wraps after 49 days.
    virtual uint32_t GetTime() = 0;
    virtual void SetSceneDeltaTime(float milliseconds) = 0;
    // One of three factors, index 0 to 2; another index is refused.
    virtual void SetGlobalSpeedRate(float rate, int index) = 0;
    // The effects' own factor.
    virtual void SetSlowMotion(float rate) = 0;
    virtual float GetGlobalSpeedRate() const = 0; // the product of all
    virtual void SetDelayExecSpeedRate(float rate) = 0;
    virtual float GetDelayExecSpeedRate() const = 0;

    // Events. The game releases a registered event once it has fired for the last time or was cancelled; never
    // while its Fire runs.
    virtual uint32_t RegisterEvent(common::IEvent *event) = 0;
    // Null once it has fired for the last time or was cancelled.
    virtual common::IEvent *GetEvent(uint32_t id) const = 0;
    virtual void RemoveEvent(common::IEvent *event) = 0;
    virtual void CancelDelayExec(uint32_t id) = 0;
    virtual void CancelAllDelayExec() = 0;
    virtual common::IEvent *FindEvent(const void *callable) = 0;
    class IQuery {
    public:
        virtual bool Visit(common::IEvent *event) = 0; // false ends the walk

    protected:
        ~IQuery() = default;
    };
    virtual void QueryEvents(const void *object, IQuery &query) = 0;
    virtual int NextSerial() = 0;

    // Display.
    virtual const RenderSettings &GetRenderSettings() const = 0;
    // False, with everything as it was, for a mode that there is not. Once the game has started its colour depth stays.
    virtual bool SetResolution(const RenderSettings &settings) = 0;
    // Leaves both as they are when there is no window.
    virtual void GetWindowDpi(int &x, int &y) const = 0;
    // Saves a picture of every `interval`-th logic frame from `start` on; an interval of 0 saves none.
    virtual void SetCapture(int start, int interval, int count) = 0;

    // Statistics and what is shown of them.
    virtual void ShowErrorHint(bool show) = 0;
    virtual void ShowRenderInfo(bool show, int x, int y) = 0;
    virtual void ShowCpuMemInfo(bool show, int x, int y) = 0;
    virtual void SetDpPrimNum(int drawCalls, int primitives) = 0;
    virtual int GetDpNum() const = 0;
    virtual int GetPrimNum() const = 0;
    virtual float GetRenderRate() const = 0; // frames a second
    virtual float GetLogicRate() const = 0;

    // Recording.
    virtual void FinishRecord() = 0;
    virtual void SetGameVersion(int version) = 0;

    // Places and texts. They live as long as the game.
    virtual const char *GetCurrentDir() const = 0; // the working folder at start
    virtual const char *GetExePath() const = 0;    // the program's folder
    virtual const char *GetExeName() const = 0;
    virtual const char *GetScriptRoot() const = 0; // the folder of the scripts
    virtual void SetPlayerInfo(const char *text) = 0;
    virtual const char *GetPlayerInfo() const = 0;
    virtual void SetQuickActionText(const char *text) = 0;
    virtual const char *GetQuickActionText() const = 0;
    // kivo.xml; null once the game has started.
    virtual utils::XmlDoc *GetConfig() const = 0;

    // Scripts.
    // Bracket every call into a script, so that one that never returns is noticed.
    virtual void BeginScriptCall() = 0;
    virtual void EndScriptCall() = 0;

    // The run.
    virtual void Exit() = 0;
    virtual void Pause() = 0;
    virtual void Resume() = 0;
    virtual void EnterBackground() = 0;
    // Ends the game after so long in the background; 0 never does.
    virtual void SetPausedExitTime(int seconds) = 0;
};

// Makes it the game of all modules and libraries; null when it goes.
inline void SetCurrent(IGame *game) {
    common::g_interfaces.game = game;
    common::g_interfaces.logSink = game;
    common::g_interfaces.frameClock = game;
    common::g_interfaces.taskHost = game;
}

} // namespace kivo::game
