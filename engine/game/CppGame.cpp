#include "engine/game/CppGame.h"

#include "engine/common/ExceptHandlers.h"
#include "engine/common/Log.h"
#include "engine/framework/DriverService.h"
#include "engine/game/IAsyncLoader.h"
#include "engine/game/ICustomUI.h"
#include "engine/game/InterfaceMgr.h"
#include "engine/utils/XmlDoc.h"

#include <cstdio>
#include <utility>

namespace kivo::game {

using common::g_interfaces;
using common::LogLevel;
using common::LogPrint;

void CppGame::SetParams(GameParams params) {
    Game::SetParams(std::move(params));
    const utils::XmlDoc &config = *params_.config;
    loop_.LoadConfig(config);
    config->GetAttributeInt("client", "WindowClientWidth", settings_.clientWidth, 800);
    config->GetAttributeInt("client", "WindowClientHeight", settings_.clientHeight, 600);
    config->GetAttributeBool("client", "Windowed", settings_.windowed, true);
    settings_.width = settings_.clientWidth;
    settings_.height = settings_.clientHeight;
    config->GetAttributeInt("client", "CaptureStart", capture_.start, 0);
    config->GetAttributeInt("client", "CaptureInterval", capture_.interval, 0);
    config->GetAttributeInt("client", "CaptureCount", capture_.count, 0);
}

static bool FailInit(const char *message) {
    common::ExceptHandlers::Instance().ReportInitError(message);
    return false;
}

bool CppGame::InitGame() {
    g_interfaces.Bind(InterfaceMgr::Instance());
    statisticsBegin_ = sys::GetTimeMs();
    const utils::XmlDoc &config = *params_.config;
    config->GetAttributeInt("render", "Depth", settings_.colorDepth, 32);
    config->GetAttributeInt("render", "MultiSample", settings_.multiSample, 0);
    config->GetAttributeBool("render", "VSync", settings_.verticalSync, false);

    framework::DriverService *services = g_interfaces.driverService;
    if (services && (services->Init() != StepResult::Done || services->Start() != StepResult::Done))
        return FailInit("Failed to init Network or RPC module!");
    if (!InitScript()) return FailInit("Failed to init script module!");
    LogPrint(-10, "Now Begin The First Frame");
    recorder_->EndFrame();
    return true;
}

bool CppGame::SetResolution(const RenderSettings &settings) {
    settings_ = settings;
    return true;
}

void CppGame::AddUi(ICustomUI &ui) { uis_[ui.GetName()] = &ui; }

ICustomUI *CppGame::GetUiHandler(const char *name) const {
    auto found = uis_.find(name);
    if (found != uis_.end()) return found->second;
    common::LogError("Try to get invalid ui handler \"%s\"", name);
    return nullptr;
}

void CppGame::PostError(const char *text) {
    std::lock_guard lock(reportLock_);
    Game::PostError(text);
    reports_.errors.emplace_back(text);
}

void CppGame::PostWarning(const char *text) {
    std::lock_guard lock(reportLock_);
    Game::PostWarning(text);
    reports_.warnings.emplace_back(text);
}

CppGame::Reports CppGame::TakeReports() {
    std::lock_guard lock(reportLock_);
    return std::exchange(reports_, {});
}

void CppGame::Tick(float milliseconds) {
    LogPrint(-10, "----------- FRAME #%d -----------", GetLogicFrameCount());
    Game::Tick(milliseconds);
    DeliverErrors();
    if (logicFrames_ >= GetFrameRate()) CloseStatistics();
    if (showErrorHint_ && common::HasRealLog()) ShowCounts();
    if (g_interfaces.driverService) g_interfaces.driverService->Update();
    UpdateScript();
    PostLogic();
    ++logicFrames_;
    if (g_interfaces.asyncLoader && g_interfaces.asyncLoader->IsPausing()) g_interfaces.asyncLoader->Resume();
    recorder_->EndFrame();
}

void CppGame::CloseStatistics() {
    double now = sys::GetTimeMs();
    auto seconds = static_cast<float>(now - std::exchange(statisticsBegin_, now)) / 1000;
    logicRate_ = static_cast<float>(std::exchange(logicFrames_, 0)) / seconds;
    renderRate_ = static_cast<float>(std::exchange(renderedFrames_, 0)) / seconds;
}

// In the window's title.
void CppGame::ShowCounts() {
    auto counts = TakeNewCounts();
    if (!counts) return;
    std::string text;
    auto append = [&text](const char *format, int count) {
        char part[64];
        if (count > 0) text.append(part, std::snprintf(part, sizeof part, format, count));
    };
    append("Error Count %d  ", counts->errors);
    append("Warning Count %d  ", counts->warnings);
    append("Deprecated Count %d", counts->deprecated);
    PostToWindow(GameMessage::ErrorHint, std::make_shared<std::string>(std::move(text)));
}

void CppGame::Render(float) {
    PreWorldRender();
    PostWorldRender();
    ++renderedFrames_;
}

void CppGame::Shutdown() {
    ShutdownScript();
    if (framework::DriverService *services = g_interfaces.driverService) {
        services->Stop();
        services->Release();
    }
    recorder_->Close();
    Game::Shutdown();
}

} // namespace kivo::game
