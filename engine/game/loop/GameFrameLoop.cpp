#include "engine/game/loop/GameFrameLoop.h"

#include "engine/common/IFrameTimeControl.h"
#include "engine/common/log/LogPrint.h"
#include "engine/device/RenderThread.h"
#include "engine/game/record/RenderRecordData.h"
#include "engine/loading/IEventRecorder.h"
#include "engine/toolkit/PausedTime.h"
#include "engine/utils/profiling/PerfScope.h"
#include "engine/utils/xml/XmlFields.h"

#include <algorithm>
#include <utility>

namespace kivo::game {

using common::LogLevel;
using common::LogPrint;

// In milliseconds:
static constexpr float kMaxFrameLength = 500; // a measured frame never counts as longer
static constexpr uint32_t kMaxSleep = 10;     // players do not notice that a message has waited this long
static constexpr double kMaxDrawTime = 5000;  // if drawing takes longer, the whole display was blocked

GameFrameLoop::GameFrameLoop(Stage &stage, FrameTime time) : stage_(stage), time_(time) { SetFrameRate(30); }

void GameFrameLoop::LoadConfig(const utils::XmlDoc &config) {
    const utils::XmlDoc client = config.FindChild("client");
    smoothLevel_ = xml::Int(client, "SmoothLevel", smoothLevel_);
    limitDisplayRate_ = xml::Bool(client, "LimitDisplayRate");
    alwaysDisplay_ = xml::Bool(client, "ForcedDisplay");
    fixedLogicRate_ = xml::Bool(client, "PCFixedLogicRate", true);
    SetFrameRate(xml::Int(client, "FrameRate", frameRate_));
}

double GameFrameLoop::GetPlayedTime() const { return time_.now() - toolkit::PausedTime::GetTotal(); }

void GameFrameLoop::Start() {
    lastMeasured_ = lapStart_ = GetPlayedTime();
    pace_.Start(lapStart_); // the first frame is due at once
    logicFrames_ = 1;
    pacedFrames_ = 0;
}

void GameFrameLoop::Resume() {
    if (std::exchange(paused_, false)) toolkit::PausedTime::Add(GetPlayedTime() - pauseStart_);
    countPaused_ = false;
    pace_.Start(GetPlayedTime());
}

void GameFrameLoop::CountPausedFrames() {
    countPaused_ = true;
    pausedFrames_ = 0;
}

void GameFrameLoop::Pause() {
    if (!std::exchange(paused_, true)) pauseStart_ = GetPlayedTime();
    device::FlushRenderCommands();
}

bool GameFrameLoop::SetFrameRate(int framesPerSecond) {
    if (framesPerSecond < 1) {
        common::LogError("FrameRate must greater than zero");
        return false;
    }
    frameRate_ = std::min(framesPerSecond, FramePace::kMaxRate);
    pace_.SetRate(frameRate_);
    frameLength_ = float(pace_.GetLength());
    for (IFrameTimeControl *control : controls_) control->SetFrameTime(frameLength_);
    return true;
}

void GameFrameLoop::SetDisplayInterval(int n) {
    displayInterval_ = n;
    displayCounter_ = 0;
}

void GameFrameLoop::AddFrameTimeControl(IFrameTimeControl *control) {
    if (std::find(controls_.begin(), controls_.end(), control) == controls_.end()) controls_.push_back(control);
    control->SetFrameTime(float(GetFrameLength()));
    for (int i = 0; i < 3; ++i) ApplySpeedRate(*control, i);
    control->SetFixedFrameTime(sceneDeltaTime_);
}

void GameFrameLoop::SetSpeedRate(float rate, int index) {
    if (index < 0 || index > 2) return;
    speedRates_[index] = rate;
    for (IFrameTimeControl *control : controls_) ApplySpeedRate(*control, index);
}

void GameFrameLoop::SetSlowMotion(float rate) {
    if (std::exchange(slowMotion_, rate) == rate) return;
    for (IFrameTimeControl *control : controls_) ApplySpeedRate(*control, 0);
}

void GameFrameLoop::ApplySpeedRate(IFrameTimeControl &control, int index) const {
    control.SetSpeedRate(index == 0 ? speedRates_[0] * slowMotion_ : speedRates_[index], index);
}

void GameFrameLoop::SetSceneDeltaTime(float milliseconds) {
    sceneDeltaTime_ = milliseconds;
    for (IFrameTimeControl *control : controls_) control->SetFixedFrameTime(milliseconds);
}

double GameFrameLoop::GetFrameLength() const { return fixedLogicRate_ ? pace_.GetLength() : frameLength_; }

void GameFrameLoop::RunOneFrame() {
    if (paused_) {
        if (!countPaused_) return;
        ++pausedFrames_;
        stage_.CheckPausedExit();
        return;
    }
    MeasureWithoutStall(FrameLag::kLongest); // since the last pass
    if (std::exchange(isDrawingDelayed_, false)) return FinishFrame();
    LogPrint(LogLevel::FrameTrace, "Frame [%d] Begin", logicFrames_.load());
    const IEventRecorder *replay = GetActiveReplay();
    const int lateness = replay && replay->IsCatchUp() ? 0 : pace_.GetLateness(GetPlayedTime());
    if (lateness < 0) return WaitForFrame(-lateness);
    pace_.BeginFrame();
    stage_.FinishLastFrame();
    if (common::g_interfaces.perfSystem) common::g_interfaces.perfSystem->BeginFrame();
    RunLogicFrame();
    if (!isDrawingDelayed_) FinishFrame();
}

void GameFrameLoop::FinishFrame() {
    if (alwaysDisplay_) forceDisplay_ = true;
    Display(isSeen_ ? !fixedLogicRate_ || frameSkipper_.IsDue(lag_.IsOverloaded()) : frameSkipper_.IsOverdue());
    if (common::g_interfaces.perfSystem) common::g_interfaces.perfSystem->AfterFrame();
}

void GameFrameLoop::WaitForFrame(int remaining) {
    lag_.OnCaughtUp();
    frameSkipper_.DrawNext();
    if (!fixedLogicRate_) {
        time_.sleep(std::min(uint32_t(remaining / 2), kMaxSleep));
        return;
    }
    const bool isNear = remaining == 1; // waiting for the screen would make it late
    if (limitDisplayRate_ || !isSeen_ || isNear || GetActiveReplay()) {
        time_.sleep(smoothLevel_ == 0 ? 0 : 1); // short, so that messages and drawing between frames get their turn
        return;
    }
    // The time until the next logic frame is spent drawing.
    time_.sleep(0);
    Display(true);
}

void GameFrameLoop::RunLogicFrame() {
    utils::PerfScope<"Update"> scope;
    ++pacedFrames_;
    frameLength_ = Measure();
    if (!fixedLogicRate_) {
        frameLength_ = std::min(frameLength_, kMaxFrameLength);
        for (IFrameTimeControl *control : controls_) control->SetFrameTime(frameLength_);
    }
    RenderFrameRecordData::Record(uint32_t(drawnFrames_ - drawnBeforeTick_));
    drawnBeforeTick_ = drawnFrames_;
    stage_.Tick(frameLength_);
    const double taken = MeasureWithoutStall(FrameLag::kLongest); // a longer tick has loaded a level
    frameSkipper_.AddTick(taken, pace_.GetLength());
    lag_.AddTick(taken, pace_.GetLength());
    if (lag_.IsLogicAtLimit()) pace_.LimitLateness(GetPlayedTime(), 0);
    ++logicFrames_;
    if (fixedLogicRate_) pacedFrames_ = logicFrames_;
}

double GameFrameLoop::MeasureWithoutStall(double longest) {
    const double taken = GetPlayedTime() - lapStart_, frame = pace_.GetLength();
    const bool hasStalled = taken > std::max(longest, frame);
    if (hasStalled) {
        toolkit::PausedTime::Add(taken - frame);
        pace_.Start(GetPlayedTime());
        lag_ = {};
        frameSkipper_.DrawNext(); // the player sees at once what has been loaded
    }
    lapStart_ = GetPlayedTime();
    return hasStalled ? frame : taken;
}

void GameFrameLoop::Display(bool isDue) {
    if (GetActiveReplay() && fixedLogicRate_) { // drawing moves some things, so draw as many frames as recorded
        while (CountReplayedTimes() > 1) Draw();
        return;
    }
    bool draw = forceDisplay_ || isDue;
    if (displayInterval_ != 0) draw &= displayCounter_++ % displayInterval_ == 0;
    forceDisplay_ = false;
    if (draw) Draw();
}

void GameFrameLoop::Draw() {
    ++drawnFrames_;
    LogPrint(LogLevel::Trace, "CppGame::Display()---->Render");
    const double worked = time_.worked();
    stage_.Render(fixedLogicRate_ ? Measure() : 0);
    const double taken = MeasureWithoutStall(kMaxDrawTime);
    frameSkipper_.AddDrawnFrame(taken, time_.worked() - worked, pace_.GetLateness(GetPlayedTime()), frameRate_);
    lag_.AddDrawnFrame(taken);
    if (lag_.IsAtLimit()) {
        // A game that skips frames must still be late when the next one is due. If it had caught up before, it would
        // draw more often, and have less time for its logic.
        const bool drawsEachFrame = alwaysDisplay_ || !fixedLogicRate_;
        pace_.LimitLateness(GetPlayedTime(), drawsEachFrame ? 0 : frameSkipper_.GetLongestGap() * pace_.GetLength());
    }
    if (utils::IPerfSystem *perfSystem = common::g_interfaces.perfSystem) perfSystem->EndFrame();
}

float GameFrameLoop::Measure() {
    double now = GetPlayedTime();
    double passed = lastMeasured_ < 0 ? 0 : now - lastMeasured_;
    lastMeasured_ = now;
    if (GetActiveReplay()) return TakeReplayedTime();
    RenderTimeRecordData::Record(static_cast<float>(passed));
    return static_cast<float>(passed);
}

} // namespace kivo::game
