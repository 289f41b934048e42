#include "engine/game/loop/CppGame.h"

#include "engine/audio/IAudio.h"
#include "engine/collision/IColSystem.h"
#include "engine/common/ExceptHandlers.h"
#include "engine/common/FrameTimeControl.h"
#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/framework/DriverService.h"
#include "engine/framework/Path.h"
#include "engine/framework/Text.h"
#include "engine/framework/Thread.h"
#include "engine/game/IGestureMgr.h"
#include "engine/game/input/InputHandler2.h"
#include "engine/game/modules/InterfaceMgr.h"
#include "engine/loading/AsyncData.h"
#include "engine/loading/IAsyncLoader.h"
#include "engine/loading/IEventRecorder.h"
#include "engine/render/IRenderer.h"
#include "engine/toolkit/KivoWindow.h"
#include "engine/utils/IUtils.h"
#include "engine/utils/profiling/IMemMonitor.h"
#include "engine/utils/profiling/PerfScope.h"
#include "engine/utils/xml/XmlFields.h"
#include "engine/world/IWorld.h"
#include "engine/world2d/IWorld2D.h"
#include "engine/zidaruz/IZidarUZ.h"

#include <cstdio>
#include <utility>

namespace kivo::game {

using common::g_interfaces;
using common::LogLevel;
using common::LogPrint;

void CppGame::SetParams(GameParams params) {
    Game::SetParams(std::move(params));
    loop_.LoadConfig(*params_.config);
    const utils::XmlDoc client = params_.config->FindChild("client");
    settings_.clientWidth = xml::Int(client, "WindowClientWidth", 800);
    settings_.clientHeight = xml::Int(client, "WindowClientHeight", 600);
    settings_.windowed = xml::Int(client, "Windowed", 1) != 0;
    settings_.width = settings_.clientWidth;
    settings_.height = settings_.clientHeight;
    snapshots_ = {xml::Int(client, "CaptureStart"), xml::Int(client, "CaptureInterval"),
                  xml::Int(client, "CaptureCount")};
    maxSounds_ = xml::Int(client, "MaxSoundCount", 16);
    if (g_interfaces.utils) g_interfaces.utils->Init(*params_.config);
}

static bool FailInit(const char *message) {
    common::ExceptHandlers::Instance().ReportInitError(message);
    return false;
}

bool CppGame::InitGame() {
    g_interfaces.Bind(InterfaceMgr::Instance());
    statistics_.Start();
    const utils::XmlDoc render = params_.config->FindChild("render");
    settings_.colorDepth = xml::Int(render, "Depth", 32);
    settings_.multiSample = xml::Int(render, "MultiSample");
    settings_.verticalSync = xml::Bool(render, "VSync");
    const std::string root = xml::String(params_.config->FindChild("client"), "ResourceRoot");
    if (!root.empty()) g_interfaces.resFileSystem->SetResourceRoot(root);

    if (!InitRenderer()) return FailInit("Failed to init Render module!");
    framework::DriverService *services = g_interfaces.driverService;
    if (services && (services->Init() != StepResult::Done || services->Start() != StepResult::Done))
        return FailInit("Failed to init Network or RPC module!");
    if (g_interfaces.gestureMgr) AddUi(*g_interfaces.gestureMgr);
    InitAudio();
    if (!InitWorld()) return FailInit("Failed to init World module!");
    if (!InitWorld2D()) return FailInit("Failed to init world2d module!");
    if (!InitScript()) return FailInit("Failed to init script module!");
    if (!InitUi()) return FailInit("Failed to init zidaruz module!");
    OrderUis();
    LogPrint(LogLevel::Trace, "Now Begin The First Frame");
    recorder_->EndFrame();
    return true;
}

void CppGame::OnStarted() {
    ApplyResolution(settings_); // scripts may have changed it
    hasRenderMode_ = true;
    // If something blocks this thread for longer than this, it is logged.
    if (const int blockingTime = xml::Int(params_.config->FindChild("profiling"), "ThreadBlockingTime", 5)) {
        commonSettings_.gameThreadId = sys::CurrentThreadId();
        commonSettings_.blockingThresholdMs = blockingTime;
    }
    Game::OnStarted();
}

// The device always draws into a window. The window system handles full screen.
static render::DeviceMode ToDeviceMode(const RenderSettings &settings) {
    return {.width = settings.clientWidth,
            .height = settings.clientHeight,
            .colorDepth = settings.colorDepth,
            .multiSample = settings.multiSample,
            .verticalSync = settings.verticalSync,
            .renderWidth = settings.width,
            .renderHeight = settings.height};
}

// Returns the number of samples that the device uses, which may be lower than requested.
static int32_t GetActualSampleCount(int32_t requested) {
    const render::ID3DDevice *device = g_interfaces.d3dDevice;
    return device ? device->GetMode().multiSample : requested;
}

bool CppGame::InitRenderer() {
    render::IRenderer *renderer = g_interfaces.renderer;
    if (!renderer) return true;
    {
        utils::ScopedMemMonitor monitor("Init render");
        if (!renderer->Initialize(params_.window->GetNativeHandle(), ToDeviceMode(settings_))) return false;
        renderer->SetRenderMode(ToDeviceMode(settings_));
        settings_.multiSample = GetActualSampleCount(settings_.multiSample);
        overlays_.Start(*renderer);
    }
    renderer->InitPostProcess();
    if (xml::Bool(params_.config->FindChild("render"), "Deferred")) renderer->EnableDeferredLighting(true);
    return true;
}

void CppGame::InitAudio() {
    utils::ScopedMemMonitor monitor("Init audio");
    if (g_interfaces.audio && !g_interfaces.audio->Init(maxSounds_)) common::LogWarning("Failed to init Audio module!");
}

bool CppGame::InitWorld() {
    if (!(params_.loader->flags & GameLoader::World) || !g_interfaces.world) return true;
    utils::ScopedMemMonitor monitor("Init world");
    world_ = g_interfaces.world;
    if (!world_->Init(GetFrameRate())) return false;
    worldClock_.world = world_;
    AddFrameTimeControl(&worldClock_);
    return true;
}

void CppGame::WorldClock::SetFrameTime(float milliseconds) { world->SetFrameTime(milliseconds); }

bool CppGame::InitWorld2D() {
    if (!(params_.loader->flags & GameLoader::World2d)) return true;
    utils::ScopedMemMonitor monitor("Init world");
    world2d_ = InterfaceMgr::Instance().Get<world2d::IWorld2D>("IWorld2d_0.2");
    return !world2d_ || world2d_->Init();
}

bool CppGame::InitUi() {
    zidaruz::IZidarUZ *ui = g_interfaces.zidaruz;
    if (!ui) return true;
    utils::ScopedMemMonitor monitor("Init zidaruz");
    if (!ui->Init()) return false;
    AddUi(*ui);
    return true;
}

// In the order of kivo.xml. If it has no list, the UI comes first, then the gestures, then the scripts.
void CppGame::OrderUis() {
    constexpr const char *list = "client/uis";
    const utils::XmlDoc &config = *params_.config;
    const int count = config->GetChildCount(list);
    for (int i = 0; i < count; ++i) {
        char name[256];
        config->GetChildName(list, i, name, "");
        sys::ToLower(name);
        bool passing;
        config->GetChildAttributeBool(list, i, "Passing", passing, true);
        input_->AddUI(GetUiHandler(name), passing);
    }
    if (count > 0) return;
    for (auto [name, passing] : {std::pair("zidaruz", true), {"gesture", true}, {"pygame", false}})
        if (auto found = uis_.find(name); found != uis_.end()) input_->AddUI(found->second, passing);
}

// While the modules start, this only stores the mode with which the game will start.
bool CppGame::SetResolution(const RenderSettings &settings) {
    if (hasRenderMode_) return settings == settings_ || ApplyResolution(settings);
    settings_ = settings;
    return true;
}

static bool IsSupported(const render::DeviceMode &mode) {
    constexpr int largest = 16384; // pixels; no window or device supports more
    auto isSide = [](int length) { return length > 0 && length <= largest; };
    if (!isSide(mode.width) || !isSide(mode.height) || mode.multiSample < 0) return false;
    render::ID3DDevice *device = g_interfaces.d3dDevice;
    if (device) device->CheckDevice();
    return !device || device->CheckMode(mode);
}

bool CppGame::ApplyResolution(RenderSettings mode) {
    mode.width = mode.clientWidth;
    mode.height = mode.clientHeight;
    mode.colorDepth = settings_.colorDepth;
    if (!IsSupported(ToDeviceMode(mode))) {
        common::LogError("Not support render mode (%d, %d, %d, %d, %d)!", mode.clientWidth, mode.clientHeight,
                         mode.colorDepth, mode.windowed, mode.multiSample);
        return false;
    }
    // Set it first, so that scripts find the new size when they are notified of the device's reset.
    const RenderSettings before = std::exchange(settings_, mode);
    if (g_interfaces.renderer && g_interfaces.renderer->SetRenderMode(ToDeviceMode(mode)) != 0) {
        common::LogError("Failed to set render mode (%d, %d, %d, %d, %d)!", mode.clientWidth, mode.clientHeight,
                         mode.colorDepth, mode.multiSample, mode.verticalSync);
        settings_ = before; // the renderer has gone back to it
        return false;
    }
    settings_.multiSample = GetActualSampleCount(mode.multiSample);
    if (params_.onResolution) params_.onResolution(mode.width, mode.height, !mode.windowed);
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
    if (keepsReports_) reports_.errors.emplace_back(text);
}

void CppGame::PostWarning(const char *text) {
    std::lock_guard lock(reportLock_);
    Game::PostWarning(text);
    if (keepsReports_) reports_.warnings.emplace_back(text);
}

CppGame::Reports CppGame::TakeReports() {
    std::lock_guard lock(reportLock_);
    return std::exchange(reports_, {});
}

// The steps of a frame, numbered for tools that record system events.
enum class FrameStep { TickBegin, TickEnd, RenderBegin, RenderEnd, DrawBegin, DrawEnd };

static void Mark(FrameStep step) {
    if (g_interfaces.perfSystem) g_interfaces.perfSystem->Mark(int(step), 0, u"");
}

// Returns null if physics has no thread of its own. Scenes then step in their updates.
static collision::IColSystem *GetThreadedPhysics() {
    collision::IColSystem *physics = g_interfaces.collision;
    return physics && physics->IsPhysicsThreadEnabled() ? physics : nullptr;
}

static void WaitForPhysics() {
    if (collision::IColSystem *physics = GetThreadedPhysics()) physics->WaitSimulation();
}

void CppGame::StartPhysics() {
    const float milliseconds = std::exchange(physicsTime_, -1.f);
    collision::IColSystem *physics = GetThreadedPhysics();
    if (physics && milliseconds >= 0) physics->StartSimulation(milliseconds / 1000);
}

void CppGame::FinishLastFrame() {
    StartPhysics(); // not done yet if the frame was not drawn
    WaitForPhysics();
}

void CppGame::Tick(float milliseconds) {
    Mark(FrameStep::TickBegin);
    LogPrint(LogLevel::Trace, "----------- FRAME #%d -----------", GetLogicFrameCount());
    const int width = settings_.clientWidth, height = settings_.clientHeight;
    Game::Tick(milliseconds);
    statistics_.Report();
    overlays_.SampleCharts(GetLogicFrameCount());
    DeliverErrors();
    if (statistics_.BeginLogicFrame(GetFrameRate()))
        overlays_.WriteLines(*this, statistics_, recorder_->IsRecordDebug());
    if (showErrorHint_ && common::HasRealLog()) ShowCounts();
    if (g_interfaces.utils) g_interfaces.utils->PollDebugPort();
    UpdateAudio();
    if (g_interfaces.driverService) g_interfaces.driverService->Update();
    UpdateModules(milliseconds);
    PostLogic();
    if (g_interfaces.audio) g_interfaces.audio->EndFrame();
    physicsTime_ = float(FrameTimeControl::GetFrameTime());
    statistics_.CountLogicFrame();
    Mark(FrameStep::TickEnd);
    savesPicture_ = snapshots_.IsDue(GetLogicFrameCount());
    if (savesPicture_) loop_.ForceDisplay();
    if (settings_.clientWidth != width || settings_.clientHeight != height) loop_.DelayDrawing();
    if (g_interfaces.asyncLoader && g_interfaces.asyncLoader->IsPausing()) {
        if (world_) world_->ClearGarbage();
        if (g_interfaces.renderer) g_interfaces.renderer->RefreshTextures();
        g_interfaces.asyncLoader->Resume();
    }
    recorder_->EndFrame();
}

void CppGame::UpdateModules(float milliseconds) {
    zidaruz::IZidarUZ *ui = g_interfaces.zidaruz;
    if (ui) ui->Update();
    UpdateScript();
    if (ui) {
        utils::PerfScope<"ZidarUZUpdatePostScript"> scope;
        ui->PostScriptUpdate();
    }
    if (world_)
        world_->Update(milliseconds); // also updates the renderer's clock
    else if (g_interfaces.renderer)
        g_interfaces.renderer->UpdateFrameTime();
    if (world2d_) {
        utils::PerfScope<"World2DUpdate"> scope;
        world2d_->Update();
    }
}

void CppGame::UpdateAudio() {
    if (g_interfaces.audio && g_interfaces.audio->IsInitialized()) g_interfaces.audio->Update();
}

// Shows the number of errors and warnings in the window's title.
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

void CppGame::Render(float milliseconds) {
    constexpr double firstInterval = 16;
    constexpr double longInterval = 30; // ms; after a longer gap, the sound would stutter
    WaitForPhysics();                   // a frame drawn since the last logic frame may have started a step
    double now = sys::GetTimeMs();
    double interval = lastRender_ < 0 ? firstInterval : now - lastRender_;
    lastRender_ = now;
    if (interval > longInterval) UpdateAudio();

    utils::PerfScope<"Render"> scope;
    Mark(FrameStep::RenderBegin);
    render::IRenderer *renderer = g_interfaces.renderer;
    if (renderer && !renderer->BeginFrame()) return;
    ComposeFrame(milliseconds);
    if (renderer) Draw(*renderer);
    StartPhysics();
    Mark(FrameStep::RenderEnd);
    statistics_.CountRenderedFrame();
}

void CppGame::ComposeFrame(float milliseconds) {
    render::IRenderer *renderer = g_interfaces.renderer;
    PreWorldRender();
    if (renderer) renderer->SetRenderTarget(render::kBackBuffer);
    if (world_ && rendersWorld_) world_->Render(milliseconds);
    if (renderer) renderer->BeginFramePart(render::FramePart::Scripts);
    PostWorldRender();
    if (world2d_) world2d_->Draw();
    if (renderer) renderer->BeginFramePart(render::FramePart::Ui);
    if (renderer) renderer->DrawTexts();
    RenderUi();
    overlays_.Draw();
}

void CppGame::RenderUi() {
    zidaruz::IZidarUZ *ui = g_interfaces.zidaruz;
    if (!ui) return;
    utils::PerfScope<"ZidarUZUpdate"> scope;
    ui->PreRender();
    ui->Render();
    ui->PostRender();
}

void CppGame::Draw(render::IRenderer &renderer) {
    utils::PerfScope<"GPU"> gpu;
    {
        utils::PerfScope<"VSync"> wait;
        renderer.WaitVSync();
    }
    utils::PerfScope<"Draw"> draw;
    Mark(FrameStep::DrawBegin);
    if (std::exchange(savesPicture_, false)) SavePicture(renderer); // before Render(), to get the whole frame
    renderer.Render();
    renderer.FinishFrame();
    Mark(FrameStep::DrawEnd);
    renderer.EndRender();
}

void CppGame::SavePicture(render::IRenderer &renderer) {
    const std::string path = framework::JoinPath(params_.currentDir, snapshots_.TakeFileName()).ToString();
    const bool isLast = snapshots_.IsFinished();
    common::AsyncData *task = nullptr;
    if (!renderer.SaveScreenToFile(path.c_str(), image::ImageFileType::BMP, common::AsyncPriority::High,
                                   isLast ? &task : nullptr) ||
        !task)
        return;
    if (common::IEvent *event = MakeCaptureEvent(*task))
        RegisterEvent(event);
    else
        task->Release();
}

// Draws another frame if a screenshot or an image of the UI still waits for one. A late game may have skipped that
// frame, or the player may have closed the window before it. Not in a replay, which only draws what the recorded game
// has drawn.
void CppGame::FinishPendingCaptures() {
    const device::KivoDevice *device = g_interfaces.d3dDevice ? g_interfaces.d3dDevice->GetDevice() : nullptr;
    const device::ISwapChain *screen = device ? device->GetCurrentSwapChain().get() : nullptr;
    zidaruz::IZidarUZ *ui = g_interfaces.zidaruz;
    const bool isDue = screen && (screen->IsCaptureDue() || (ui && ui->IsDrawingDue()));
    if (IsStarted() && isDue && !GetActiveReplay()) Render(0);
}

void CppGame::Shutdown() {
    FinishLastFrame();
    FinishPendingCaptures();
    if (g_interfaces.utils) g_interfaces.utils->NotifyMemoryProfiler(nullptr);
    ShutdownScript();
    if (framework::DriverService *services = g_interfaces.driverService) {
        services->Stop();
        services->Release();
    }
    overlays_.Stop();
    recorder_->Close();
    Game::Shutdown();
}

} // namespace kivo::game
