#pragma once

#include "engine/game/IGame.h"

namespace kivo::tests {

// A game in which nothing happens, for code that needs one. Tests override the functions that they observe.
class FakeGame : public game::IGame {
public:
    bool SetFrameRate(int) override { return true; }
    int GetFrameRate() const override { return 30; }
    bool SetSleepFrame(int) override { return true; }
    int GetFrameCount() const override { return 0; }
    int GetLogicFrameCount() const override { return 0; }
    int GetDisplayFrameCount() const override { return 0; }
    int GetPausedFrameCount() const override { return 0; }
    void StopWorldRender(bool) override {}
    double GetFrameDelta() const override { return 1000.0 / 30; }
    double GetFrameClock() const override { return 0; }
    uint32_t GetTime() override { return 0; }
    void SetSceneDeltaTime(float) override {}
    void AddFrameTimeControl(IFrameTimeControl *) override {}
    void SetGlobalSpeedRate(float, int) override {}
    void SetSlowMotion(float) override {}
    float GetGlobalSpeedRate() const override { return 1; }
    void SetDelayExecSpeedRate(float) override {}
    float GetDelayExecSpeedRate() const override { return 1; }
    uint32_t RegisterEvent(common::IEvent *) override { return 0; }
    common::IEvent *GetEvent(uint32_t) const override { return nullptr; }
    void RemoveEvent(common::IEvent *) override {}
    void CancelDelayExec(uint32_t) override {}
    void CancelAllDelayExec() override {}
    void RemoveEvents(const void *) override {}
    common::IEvent *FindEvent(const void *) override { return nullptr; }
    void QueryEvents(const void *, IQuery &) override {}
    int NextSerial() override { return serial_++; }
    const game::RenderSettings &GetRenderSettings() const override { return settings_; }
    bool SetResolution(const game::RenderSettings &settings) override {
        settings_ = settings;
        return true;
    }
    void GetWindowDpi(int &, int &) const override {}
    void SetCapture(int, int, int) override {}
    void ShowErrorHint(bool) override {}
    void ShowRenderInfo(bool, int, int) override {}
    void ShowCpuMemInfo(bool, int, int) override {}
    void SetDpPrimNum(int, int) override {}
    int GetDpNum() const override { return 0; }
    int GetPrimNum() const override { return 0; }
    float GetRenderRate() const override { return 0; }
    float GetLogicRate() const override { return 0; }
    void PostError(const char *) override {}
    void PostWarning(const char *) override {}
    void PostDeprecated(const char *) override {}
    game::RecordMode GetRecordMode() const override { return game::RecordMode::None; }
    void FinishRecord() override {}
    void SetGameVersion(int) override {}
    const char *GetCurrentDir() const override { return ""; }
    const char *GetExePath() const override { return ""; }
    const char *GetExeName() const override { return ""; }
    const char *GetScriptRoot() const override { return nullptr; }
    void SetPlayerInfo(const char *) override {}
    const char *GetPlayerInfo() const override { return ""; }
    void SetQuickActionText(const char *) override {}
    const char *GetQuickActionText() const override { return ""; }
    utils::XmlDoc *GetConfig() const override { return nullptr; }
    void QueueScriptCommand(const char *) override {}
    void BeginScriptCall() override {}
    void EndScriptCall() override {}
    void Exit() override {}
    void Pause() override {}
    void Resume() override {}
    void EnterBackground() override {}
    void SetPausedExitTime(int) override {}

private:
    game::RenderSettings settings_;
    int serial_ = 0;
};

} // namespace kivo::tests
