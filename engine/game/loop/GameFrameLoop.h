#pragma once

#include "engine/framework/Clock.h"
#include "engine/game/loop/FrameDebt.h"
#include "engine/game/loop/FramePace.h"
#include "engine/game/loop/PictureChoice.h"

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
    double (*worked)() = [] { return std::clock() * 1000.0 / CLOCKS_PER_SEC; }; // by all threads of the process
};

// Decides when the game thinks and when it draws. FramePace tells when its frames are due, FrameDebt what a late game
// makes up for, PictureChoice which frames it shows meanwhile. Time in which nothing went on at all is not played. Hot:
// one call for each idle pass of the message loop.
class GameFrameLoop {
public:
    // What is paced.
    class Stage {
    public:
        // What still works for the last frame has to be done.
        virtual void FinishLastFrame() = 0;
        virtual void Tick(float milliseconds) = 0;
        virtual void Render(float milliseconds) = 0;
        virtual void CheckPausedExit() = 0;

    protected:
        ~Stage() = default;
    };

    explicit GameFrameLoop(Stage &stage, FrameTime time = {});

    // The keys SmoothLevel, FrameRate, LimitDisplayRate, ForcedDisplay and PCFixedLogicRate of the section "client".
    void LoadConfig(const utils::XmlDoc &config);
    void Start();
    // At most one logic frame and one drawn frame; sleeps a little when none is due.
    void RunOneFrame();

    void Pause(); // and what was drawn is on the screen
    void Resume();
    // From now on the passes that a pause leaves out are counted.
    void CountPausedFrames();

    bool SetFrameRate(int framesPerSecond); // 1 to 240; more become 240
    int GetFrameRate() const { return frameRate_; }
    // Draws every n-th time; 0 always.
    void SetDisplayInterval(int n);
    // What nobody sees is drawn as rarely as a game that is hopelessly late.
    void SetSeen(bool isSeen) { isSeen_ = isSeen; }
    // The next pass draws, whatever the rules say.
    void ForceDisplay() { forceDisplay_ = true; }
    // This tick has given the window another size. The game hears of it with the messages that come next, and fits its
    // camera and its UI: a picture before that is distorted.
    void PutOffPicture() { isPutOff_ = true; }

    // Learns at once all that the others have been told.
    void AddFrameTimeControl(IFrameTimeControl *control);
    void SetSpeedRate(float rate, int index);
    void SetSlowMotion(float rate); // which the controls learn as a part of the first factor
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
    void TellSpeedRate(IFrameTimeControl &control, int index) const;
    void WaitForFrame(int remaining);
    void RunLogicFrame();
    // How long it has taken since the last call, or, of more than `longest`, one frame: the rest is not played.
    double LeaveOutStandstill(double longest);
    void Display(bool isDue);
    void FinishFrame();
    void Draw();
    float Measure();

    Stage &stage_;
    FrameTime time_;

    int frameRate_ = 0;
    FramePace pace_;
    FrameDebt debt_;
    PictureChoice pictures_;

    // In milliseconds:
    float frameLength_ = 0;
    double lastMeasured_ = -1; // serves logic and drawing, so that their times add up to the real time
    double lapStart_ = 0;      // since when the newest tick, picture or time between them lasts
    double pauseStart_ = 0;

    bool limitDisplayRate_ = false;
    int smoothLevel_ = 1;
    bool fixedLogicRate_ = true;
    bool alwaysDisplay_ = false;
    bool isSeen_ = true;
    bool forceDisplay_ = false;
    bool isPutOff_ = false; // this frame's picture, to the next pass
    int displayInterval_ = 0;
    int displayCounter_ = 0;

    bool paused_ = false;
    bool countPaused_ = false;
    int pausedFrames_ = 0;
    int pacedFrames_ = 0;
    std::atomic<int> logicFrames_ = 0;
    int drawnFrames_ = 0;
    int drawnBeforeTick_ = 0; // until the newest logic frame

    float speedRates_[3] = {1, 1, 1}; // as scripts have set them
    float slowMotion_ = 1;
    float sceneDeltaTime_ = 0;
    std::vector<IFrameTimeControl *> controls_;
};

} // namespace kivo::game
