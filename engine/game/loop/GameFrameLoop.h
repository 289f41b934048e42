#pragma once

#include "engine/framework/Clock.h"
#include "engine/game/loop/FrameLag.h"
#include "engine/game/loop/FramePace.h"
#include "engine/game/loop/FrameSkipper.h"

#include <atomic>
#include <cstdint>
#include <ctime>
#include <vector>

namespace kivo {
class IFrameTimeControl;
}
namespace kivo::utils {
class XmlDoc;
}

namespace kivo::game {

struct FrameTime {
    double (*now)() = sys::GetTimeMs;
    void (*sleep)(uint32_t milliseconds) = sys::Sleep;
    double (*worked)() = [] { return std::clock() * 1000.0 / CLOCKS_PER_SEC; }; // processor time of all threads
};

// Decides when to update the game and when to draw it. FramePace calculates when frames are due, FrameLag how much a
// late game catches up, and FrameSkipper which frames are drawn. Time in which the whole game was blocked is
// left out. Hot path: called in each idle pass of the message loop.
class GameFrameLoop {
public:
    // What the loop controls.
    class Stage {
    public:
        // Waits for everything that still works for the last frame.
        virtual void FinishLastFrame() = 0;
        virtual void Tick(float milliseconds) = 0;
        virtual void Render(float milliseconds) = 0;
        virtual void CheckPausedExit() = 0;

    protected:
        ~Stage() = default;
    };

    explicit GameFrameLoop(Stage &stage, FrameTime time = {});

    // Reads the keys SmoothLevel, FrameRate, LimitDisplayRate, ForcedDisplay, and PCFixedLogicRate of the section
    // "client".
    void LoadConfig(const utils::XmlDoc &config);
    void Start();
    // Runs at most one logic frame and one drawn frame. Sleeps for a moment if none is due.
    void RunOneFrame();

    void Pause(); // also waits until everything drawn is on the screen
    void Resume();
    // From now on, counts the passes that are skipped during a pause.
    void CountPausedFrames();

    bool SetFrameRate(int framesPerSecond); // 1 to 240; more become 240
    int GetFrameRate() const { return frameRate_; }
    // Only draws every n-th time; 0: always.
    void SetDisplayInterval(int n);
    // If the window cannot be seen, the game is drawn as rarely as if it were hopelessly late.
    void SetSeen(bool isSeen) { isSeen_ = isSeen; }
    // The next pass draws, whatever the rules say.
    void ForceDisplay() { forceDisplay_ = true; }
    // Call if this tick has changed the size of the window. The game is only notified with the next messages, and then
    // adapts its camera and its UI. An image before that would be distorted, so drawing is delayed.
    void DelayDrawing() { isDrawingDelayed_ = true; }

    // Immediately passes on all values that other controls already have.
    void AddFrameTimeControl(IFrameTimeControl *control);
    void SetSpeedRate(float rate, int index);
    void SetSlowMotion(float rate); // passed to the controls as part of the first factor
    float GetSpeedRate() const { return slowMotion_ * speedRates_[0] * speedRates_[1] * speedRates_[2]; }
    void SetSceneDeltaTime(float milliseconds); // 0: the frame's own length

    double GetFrameClock() const { return pace_.GetClock(); } // ms: when the current frame was due
    double GetFrameLength() const;                            // ms
    int GetFrameCount() const { return pacedFrames_; }
    const std::atomic<int> &GetLogicFrameCount() const { return logicFrames_; } // any thread reads it
    int GetDisplayFrameCount() const { return drawnFrames_; }
    int GetPausedFrameCount() const { return pausedFrames_; }

private:
    double GetPlayedTime() const; // ms
    void ApplySpeedRate(IFrameTimeControl &control, int index) const;
    void WaitForFrame(int remaining);
    void RunLogicFrame();
    // Returns the time since the last call. If that is more than `longest`, returns the length of one frame, and leaves
    // the rest out of the game's time.
    double MeasureWithoutStall(double longest);
    void Display(bool isDue);
    void FinishFrame();
    void Draw();
    float Measure();

    Stage &stage_;
    FrameTime time_;

    int frameRate_ = 0;
    FramePace pace_;
    FrameLag lag_;
    FrameSkipper frameSkipper_;

    // In milliseconds:
    float frameLength_ = 0;
    double lastMeasured_ = -1; // shared by logic and drawing, so that their times add up to real time
    double lapStart_ = 0;      // start of the current tick, drawing, or time between them
    double pauseStart_ = 0;

    bool limitDisplayRate_ = false;
    int smoothLevel_ = 1;
    bool fixedLogicRate_ = true;
    bool alwaysDisplay_ = false;
    bool isSeen_ = true;
    bool forceDisplay_ = false;
    bool isDrawingDelayed_ = false; // drawing of this frame is delayed to the next pass
    int displayInterval_ = 0;
    int displayCounter_ = 0;

    bool paused_ = false;
    bool countPaused_ = false;
    int pausedFrames_ = 0;
    int pacedFrames_ = 0;
    std::atomic<int> logicFrames_ = 0;
    int drawnFrames_ = 0;
    int drawnBeforeTick_ = 0; // number of drawn frames at the last logic frame

    float speedRates_[3] = {1, 1, 1}; // as scripts have set them
    float slowMotion_ = 1;
    float sceneDeltaTime_ = 0;
    std::vector<IFrameTimeControl *> controls_;
};

} // namespace kivo::game
