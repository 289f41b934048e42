#include "engine/game/loop/Game.h"

#include "engine/common/IEvent.h"
#include "engine/common/log/LogPrint.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/framework/Text.h"
#include "engine/framework/Thread.h"
#include "engine/game/input/GestureMgr.h"
#include "engine/game/input/InputHandler2.h"
#include "engine/game/input/InputRecordData.h"
#include "engine/game/modules/InterfaceMgr.h"
#include "engine/game/modules/LibraryMgr.h"
#include "engine/game/record/EventRecorderNull.h"
#include "engine/game/record/RenderRecordData.h"
#include "engine/loading/RecordData.h"
#include "engine/toolkit/KivoWindow.h"
#include "engine/utils/xml/Diagnostics.h"
#include "engine/utils/xml/XmlFields.h"

#include <algorithm>
#include <limits>

namespace kivo::game {

using common::LogLevel;
using common::LogPrint;

static EventRecorderNull s_noRecorder;
static Game *s_current = nullptr;

Game::Game() : recorder_(&s_noRecorder) {
    s_current = this;
    InterfaceMgr::Instance().Register("IGame_1.31", static_cast<IGame *>(this));
    SetCurrent(this);
    InterfaceMgr::Instance().Register("IGestureMgr_1.0", static_cast<IGestureMgr *>(&GestureMgr::Instance()));
}

Game *Game::Current() { return s_current; }

// Input is queued in the window until the game's next frame.
static void ListenTo(toolkit::KivoWindow &window, const std::shared_ptr<InputHandler2> &input) {
    window.SetQueued(true);
    window.SetKeyListener(input);
    window.SetCharListener(input);
    window.SetMouseListener(input);
    window.SetTouchListener(input);
    window.SetGestureListener(input);
    window.SetVirtualKeyboardListener(input);
}

void Game::SetParams(GameParams params) {
    params_ = std::move(params);
    if (params_.recorder) recorder_ = params_.recorder;
    input_ = std::make_shared<InputHandler2>();
    ListenTo(*params_.window, input_);
    InterfaceMgr::Instance().Register("COMMON_SETTING", &commonSettings_);
}

bool Game::Startup() {
    if (!Init()) {
        PostToWindow(GameMessage::StartResult, std::make_shared<bool>(false));
        return false;
    }
    OnStarted();
    started_ = true;
    return true;
}

bool Game::Init() {
    InterfaceMgr &directory = InterfaceMgr::Instance();
    asyncLoader_.Init(*recorder_, *params_.config);
    directory.Register("IAsyncLoader_1.2", static_cast<IAsyncLoader *>(&asyncLoader_));
    scriptRoot_ = fileSystems_.Start(directory, *params_.config, sys::CurrentThreadId());
    directory.Register("ILibraryMgr_1.0", static_cast<ILibraryMgr *>(&LibraryMgr::Instance()));
    directory.Register("IEventRecorder_1.0", recorder_);
    static constexpr RecordKind kinds[] = {{InputRecordData::kKind, InputRecordData::Create},
                                           {RenderFrameRecordData::kKind, RenderFrameRecordData::Create},
                                           {RenderTimeRecordData::kKind, RenderTimeRecordData::Create},
                                           {common::DwordRecordData::kKind, common::DwordRecordData::Create}};
    recorder_->InstallFileHook();
    recorder_->RegisterKinds(kinds);
    return params_.loader && params_.loader->LoadModules() && InitGame();
}

// Settings that may be unused: sections whose module not every game loads, and values that are only read together with
// others.
static constexpr std::string_view kSettingsOfSomeGames[] = {"<client>",
                                                            "<configfiles>",
                                                            "<filesystems>",
                                                            "<log>",
                                                            "<network>",
                                                            "<patch_cleaner>",
                                                            "<profiling>",
                                                            "<python>",
                                                            "<render>",
                                                            "<voice>",
                                                            "<world>",
                                                            "<zidaruz>",
                                                            ".DeviceSyncSpan",
                                                            ".EffectCache",
                                                            ".EnableDepthShadow",
                                                            ".EnableESM",
                                                            ".FileName",
                                                            ".Level",
                                                            ".ObjectMemory",
                                                            ".OldFileName",
                                                            ".Port",
                                                            ".RecordCatchUp",
                                                            ".RecordDebug",
                                                            ".Replace",
                                                            ".ShadowMapFarClipZ",
                                                            ".ShadowMapLightDistanceOffset",
                                                            ".ShadowMapNearClipZ",
                                                            ".ShowLogWindow"};

// Warns of mistakes in kivo.xml. Unknown sections are allowed, because games may have their own. Of the known ones,
// only <configfiles> may occur more than once.
static void LogDiagnostics(const utils::XmlDoc &config) {
    std::vector<std::string> names;
    xml::ForEachChild(config, {}, [&](const utils::XmlDoc &section) {
        const std::string name = '<' + xml::Name(section) + '>';
        const auto isMeant = [&](std::string_view known) { return name == known || sys::IsMisspelled(name, known); };
        if (std::ranges::none_of(kSettingsOfSomeGames, isMeant))
            section->Skip({});
        else if (name != "<configfiles>" && std::ranges::count(names, name))
            common::LogWarning("Settings in kivo.xml: ignoring the second %s", name.c_str());
        names.push_back(name);
    });
    xml::LogDiagnostics("Settings in", "kivo.xml", config, kSettingsOfSomeGames);
}

void Game::OnStarted() {
    LogPrint(LogLevel::Info, "Initialization completed successfully!");
    LogPrint(LogLevel::Info, "%s", "");
    PostToWindow(GameMessage::StartResult, std::make_shared<bool>(true));
    InterfaceMgr::Instance().Register("Config", nullptr);
    if (params_.config) LogDiagnostics(*params_.config);
    params_.config.reset();
    recorder_->EndFrame(); // what the scripts' start has read belongs to frame 0
    loop_.Start();
}

void Game::Tick(float) {
    if (params_.window) params_.window->DispatchQueuedEvents();
    ProcessEvents();
    if (common::g_interfaces.gestureMgr) common::g_interfaces.gestureMgr->Update();
}

void Game::Shutdown() {
    // Stop the loader first. Otherwise each event that is removed would wait for its own load, while the loader begins
    // the next one.
    asyncLoader_.Shutdown();
    events_.Shutdown();
    recorder_->Reset();
    if (params_.loader) params_.loader->UnloadModules();
    ShutdownLibraries();
    params_.loader.reset();
    params_.window.reset();
}

bool Game::SetSleepFrame(int n) {
    loop_.SetDisplayInterval(n);
    return true;
}

uint32_t Game::GetTime() {
    if (GetRecordMode() == RecordMode::Replaying) return common::ReplayPopDword();
    auto now = static_cast<uint32_t>(static_cast<int64_t>(sys::GetTimeMs()));
    if (GetRecordMode() == RecordMode::Recording)
        recorder_->Record(common::DwordRecordData::kKind, new common::DwordRecordData(now), &now);
    return now;
}

void Game::RemoveEvents(const void *object) {
    auto belongs = [object](const common::IEvent *event) { return event->Matches(object); };
    while (common::IEvent *event = events_.FindIf(belongs)) events_.Remove(event);
}

common::IEvent *Game::FindEvent(const void *callable) {
    return events_.FindIf([callable](const common::IEvent *event) { return event->Find(callable); });
}

void Game::QueryEvents(const void *object, IQuery &query) {
    events_.FindIf([&](common::IEvent *event) { return event->Matches(object) && !query.Visit(event); });
}

void Game::GetWindowDpi(int &x, int &y) const {
    if (!params_.window) return;
    x = params_.window->GetDpi().x;
    y = params_.window->GetDpi().y;
}

void Game::SetDpPrimNum(int drawCalls, int primitives) {
    drawCalls_ = drawCalls;
    primitives_ = primitives;
}

void Game::Count(std::atomic<int> &counter) {
    ++counter;
    newCounts_ = true;
}

std::optional<Game::Counts> Game::TakeNewCounts() {
    if (!newCounts_.exchange(false)) return {};
    return Counts{errors_, warnings_, deprecated_};
}

void Game::PostToWindow(GameMessage message, std::shared_ptr<void> payload) {
    if (params_.window) params_.window->PostWindowMessage(static_cast<int>(message), std::move(payload));
}

void Game::FinishRecord() {
    recorder_->EndFrame();
    recorder_->Close();
}

void Game::Exit() {
    if (params_.onExit) params_.onExit();
}

void Game::OnMouseEnterLeave(bool enter) {
    InputRecordData::Record({.type = InputRecordData::Type::MouseCross, .value = enter});
}

void Game::SetPausedExitTime(int seconds) {
    constexpr int64_t longest = std::numeric_limits<int>::max();
    pausedExitFrames_ = seconds > 0 ? int(std::min(int64_t(seconds) * GetFrameRate(), longest)) : -1;
}

void Game::CheckPausedExit() {
    if (pausedExitFrames_ >= 1 && GetPausedFrameCount() >= pausedExitFrames_) OnCloseQuery();
}

} // namespace kivo::game
