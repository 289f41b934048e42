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
    int width = 800; // of the display mode
    int height = 600;
    int clientWidth = 800; // inside of the window; this is what scripts and the UI see
    int clientHeight = 600;
    int colorDepth = 32;
    bool windowed = true;
    int multiSample = 0;
    bool verticalSync = true;

    bool operator==(const RenderSettings &) const = default;
};

// The game: its frames, its time, its events, and the reports from modules. Published as "IGame_1.31". Main thread
// only, except the three Post... functions.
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
    virtual int GetLogicFrameCount() const = 0;   // used by recordings and replays
    virtual int GetDisplayFrameCount() const = 0; // frames drawn
    virtual int GetPausedFrameCount() const = 0;  // frames that were skipped in the background
    virtual void StopWorldRender(bool stop) = 0;

    // Time, in milliseconds.
    virtual double GetFrameDelta() const = 0;
    // Time since the start of the process. It is recorded and replayed. Wraps around after 49 days.
    virtual uint32_t GetTime() = 0;
    virtual void SetSceneDeltaTime(float milliseconds) = 0;
    // Sets one of three factors. `index` is 0 to 2; others are ignored.
    virtual void SetGlobalSpeedRate(float rate, int index) = 0;
    // An additional factor that effects set.
    virtual void SetSlowMotion(float rate) = 0;
    virtual float GetGlobalSpeedRate() const = 0; // the product of all
    virtual void SetDelayExecSpeedRate(float rate) = 0;
    virtual float GetDelayExecSpeedRate() const = 0;

    // Events. The game releases a registered event after it has fired for the last time, or when it is canceled, but
    // never during its Fire().
    virtual uint32_t RegisterEvent(common::IEvent *event) = 0;
    // Returns null if the event has fired for the last time, or was canceled.
    virtual common::IEvent *GetEvent(uint32_t id) const = 0;
    virtual void RemoveEvent(common::IEvent *event) = 0;
    virtual void CancelDelayExec(uint32_t id) = 0;
    virtual void CancelAllDelayExec() = 0;
    virtual common::IEvent *FindEvent(const void *callable) = 0;
    class IQuery {
    public:
        virtual bool Visit(common::IEvent *event) = 0; // return false to stop

    protected:
        ~IQuery() = default;
    };
    virtual void QueryEvents(const void *object, IQuery &query) = 0;
    virtual int NextSerial() = 0;

    // Display.
    virtual const RenderSettings &GetRenderSettings() const = 0;
    // Returns false and changes nothing if the mode is not supported. The color depth cannot be changed after the start
    // of the game.
    virtual bool SetResolution(const RenderSettings &settings) = 0;
    // Leaves both values unchanged if there is no window.
    virtual void GetWindowDpi(int &x, int &y) const = 0;
    // Saves `count` images: one every `interval` logic frames, beginning at `start`. An interval of 0 saves none.
    virtual void SetCapture(int start, int interval, int count) = 0;

    // Statistics.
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

    // Paths and texts. The strings live as long as the game, or until they are set again.
    virtual const char *GetCurrentDir() const = 0; // the working folder at start
    virtual const char *GetExePath() const = 0;    // the program's folder
    virtual const char *GetExeName() const = 0;
    virtual const char *GetScriptRoot() const = 0; // the folder of the scripts
    virtual void SetPlayerInfo(const char *text) = 0;
    virtual const char *GetPlayerInfo() const = 0;
    virtual void SetQuickActionText(const char *text) = 0;
    virtual const char *GetQuickActionText() const = 0;
    // The content of kivo.xml. Null once the game has started.
    virtual utils::XmlDoc *GetConfig() const = 0;

    // Scripts.
    // Call these before and after every call into a script, to detect scripts that never return.
    virtual void BeginScriptCall() = 0;
    virtual void EndScriptCall() = 0;

    // Life cycle.
    virtual void Exit() = 0;
    virtual void Pause() = 0;
    virtual void Resume() = 0;
    virtual void EnterBackground() = 0;
    // Ends the game after this time in the background; 0: never.
    virtual void SetPausedExitTime(int seconds) = 0;
};

// Makes the game available to all modules and libraries. Call with null when it is destroyed.
inline void SetCurrent(IGame *game) {
    common::g_interfaces.game = game;
    common::g_interfaces.logSink = game;
    common::g_interfaces.frameClock = game;
    common::g_interfaces.taskHost = game;
}

} // namespace kivo::game
