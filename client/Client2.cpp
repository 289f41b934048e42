#include "client/Client2.h"

#include "client/LogTerminal.h"
#include "client/MobileLoader.h"
#include "client/PatchCleaner.h"
#include "client/WindowDelegate.h"
#include "engine/common/ToolLink.h"
#include "engine/common/WholeFile.h"
#include "engine/common/log/DebugPrintf.h"
#include "engine/common/log/LogCache.h"
#include "engine/common/log/LogPrint.h"
#include "engine/framework/Path.h"
#include "engine/framework/Thread.h"
#include "engine/game/crash/ExceptDumper.h"
#include "engine/game/modules/InterfaceMgr.h"
#include "engine/game/modules/LibraryMgr.h"
#include "engine/utils/xml/XmlFields.h"
#include "platform/Desktop.h"
#include "platform/Files.h"
#include "platform/Window.h"

#include <algorithm>
#include <fstream>
#include <utility>

namespace kivo::client {

using common::ILog;
using common::LogLevel;
using common::LogOutputIndex;
using common::LogPrint;
using game::InterfaceMgr;
using utils::XmlDoc;

static constexpr char kConfigFile[] = "kivo.xml";

static void SetUpLog(ILog &log) {
    common::g_interfaces.log = &log;
    log.RegisterThread(common::LogThread::Main, sys::CurrentThreadId());
    log.SetChannelTag(KIVO_LOG_CHANNEL, "CLIENT");
}

Client2 &Client2::Instance() {
    static Client2 client;
    return client;
}

Client2::Client2() {
    window_->SetMain(true);
    InterfaceMgr::Instance().Register("DriverService_Root", &services_);
    InterfaceMgr::Instance().Register("ILog_1.6", static_cast<ILog *>(&common::LogCache::Instance()));
    SetUpLog(common::LogCache::Instance());
}

// Writes log.txt after a start that failed before the log was opened. Leaves the file alone if another running game
// uses it.
static void WriteStartUpLog() {
    constexpr char path[] = "log.txt";
    std::ofstream file(platform::IsInUse(path) ? "" : path);
    if (file)
        LogPrint(LogLevel::Info, "Succeeded to create or open log.txt to write");
    else
        common::LogError("Failed to create or open log.txt to write");
    auto write = [](std::string_view line, void *out) {
        *static_cast<std::ofstream *>(out) << line << '\n';
        LogTerminal::Instance().Write(KIVO_LOG_CHANNEL, {}, line);
    };
    common::LogCache::Instance().GetRecentLines(100, write, &file);
}

bool Client2::Create(game::CppGame &game, toolkit::KivoApp &app) {
    game_ = &game;
    app_ = &app;
    framework::Path program = framework::GetExecutablePath();
    params_.currentDir = framework::GetCurrentDir().ToString();
    params_.exeDir = program.GetParent().ToString();
    params_.exeName = program.GetFileName();
    LogPrint(LogLevel::Info, "Exe module file: %s", program.c_str());
    LogPrint(LogLevel::Info, "Current directory: %s", params_.currentDir.c_str());
    if (Init()) return true;
    if (!common::HasRealLog()) WriteStartUpLog();
    return false;
}

bool Client2::Init() {
    LogPrint(LogLevel::Info, "Initializing client....");
    InterfaceMgr::Instance().Register("IClient_1.26", static_cast<IClient *>(this));
    params_.loader = std::make_unique<MobileLoader>();
    if (!params_.loader->LoadUtils()) {
        common::LogError("Failed to init Utils module!");
        return false;
    }
    if (!LoadConfig()) return false;
    common::ToolLink::OpenToOtherMachines(xml::Bool(params_.config->FindChild("client"), "RemoteTools"));
    // Modules read their settings from the "render" section, so make sure that there is one.
    if (!params_.config->FindChild("render")) params_.config->AddChild("render");
    CleanPatches(*params_.config, [this](const char *key) { return GetInfoPlist(key); });
    if (recorderSource_ && !(params_.recorder = recorderSource_(*params_.config))) return false;
    if (!InitWindow()) return false;
    InitGame();
    InitLog(*game_->GetConfig());
    InitDumper(*game_->GetConfig());
    return true;
}

bool Client2::LoadConfig() {
    params_.config = std::make_shared<XmlDoc>();
    InterfaceMgr::Instance().Register("Config", params_.config.get());
    std::string text;
    if (common::ReadWholeFile(kConfigFile, text)) return params_.config->LoadFromMemory(text, kConfigFile);
    common::LogError("%s not exist!", kConfigFile);
    return false;
}

bool Client2::InitWindow() {
    const XmlDoc client = params_.config->FindChild("client");
    toolkit::WindowParams window{.title = "Kivo Engine",
                                 .width = xml::Int(client, "WindowClientWidth", 800),
                                 .height = xml::Int(client, "WindowClientHeight", 600),
                                 .flags = toolkit::WindowFlag::Visible | toolkit::WindowFlag::Resizable,
                                 .sensitivity = xml::Float(client, "Sensitivity", 0.01f)};
    if (xml::Bool(client, "WindowAutoSize", true)) window.flags |= toolkit::WindowFlag::AutoSize;
    if (xml::Bool(client, "SimAccelerometer")) window.flags |= toolkit::WindowFlag::SimulatedAccelerometer;
    const platform::Point corner = platform::CenterOnScreen({window.width, window.height});
    window.x = corner.x;
    window.y = corner.y;
    if (!window_->Init(window)) return false;

    if (const std::string title = xml::String(client, "Title"); !title.empty()) {
        window_->SetTitle(title);
        platform::SetProgramName(title);
    }
    window_->SetWindowListener(std::make_shared<WindowDelegate>(*this));
    return true;
}

void Client2::InitGame() {
    params_.window = window_;
    params_.startArgument = app_->GetCommandLine();
    params_.onExit = [this] { app_->Quit(); };
    params_.onResolution = [this](int width, int height, bool isFullScreen) {
        if (!ResizeWindow(width, height, isFullScreen))
            common::LogError("Failed to resize window (%d, %d, %d)!", width, height, isFullScreen);
    };
    game_->SetParams(std::move(params_));
}

void Client2::InitLog(const XmlDoc &config) {
    const XmlDoc client = config.FindChild("client"), settings = config.FindChild("log");
    if (xml::Bool(client, "EnableLogFile", true)) game::LibraryMgr::Instance().Load("log.dll", true);
    ILog *log = InterfaceMgr::Instance().Get<ILog>("ILog_1.6");
    if (log->GetKind() == common::LogKind::StartUpCache) return;

    // Sets an option to the attribute of the same name in the "log" section.
    auto setOption = [&](LogOutputIndex output, const char *name, const char *fallback) {
        const std::string value = xml::String(settings, name, fallback);
        log->GetOutput(output)->SetOption(name, value);
        return value;
    };
    setOption(LogOutputIndex::File, "FileName", "");
    setOption(LogOutputIndex::File, "OldFileName", "");
    log->SetLevel(std::clamp(xml::Int(settings, "Level"), -100, 100));
    log->AddOutput(log->GetOutput(LogOutputIndex::File));
    if (const std::string path = log->GetLogFilePath(); !path.empty()) {
        common::DebugPrintf("The log is %s", path.c_str()); // ./run looks for this line
        log->AddOutput(&LogTerminal::Instance());
    } else {
        log->AddOutput(log->GetOutput(LogOutputIndex::Console));
    }
    SetUpLog(*log);
    auto replay = [](std::string_view line, void *to) {
        static_cast<ILog *>(to)->WriteRaw(KIVO_LOG_CHANNEL, LogLevel::CacheReplay, line);
    };
    common::LogCache::Instance().GetRecentLines(100, replay, log);
    common::LogCache::Instance().Clear();

    if (xml::Bool(client, "ShowLogWindow")) log->AddOutput(log->GetOutput(LogOutputIndex::Window));
    if (setOption(LogOutputIndex::Socket, "Port", "0") == "0") return;
    setOption(LogOutputIndex::Socket, "DeviceSyncSpan", "1000");
    log->AddOutput(log->GetOutput(LogOutputIndex::Socket));
}

void Client2::InitDumper(const XmlDoc &config) {
    const XmlDoc client = config.FindChild("client");
    const game::DumpSettings settings{.type = xml::Int(client, "DumpType", game::DumpSettings::kDefaultType),
                                      .folder = xml::String(client, "DumpPath"),
                                      .showDialog = xml::Bool(client, "ShowDumpDlg", true),
                                      .logFile = common::g_interfaces.log->GetLogFilePath()};
    game::ExceptDumper &dumper = game::ExceptDumper::Instance();
    dumper.Configure(settings);
    if (settings.type < 0) dumper.RemoveFilter();
}

void Client2::Shutdown() {
    if (window_) window_->Shutdown();
    window_.reset();
}

bool Client2::SetWindowPos(int x, int y) {
    isPlaced_ = true;
    return window_->SetPosition(x, y);
}

void Client2::CenterWindow() {
    const game::RenderSettings &settings = game_->GetRenderSettings();
    const platform::Point corner = platform::CenterOnScreen({settings.clientWidth, settings.clientHeight});
    if (!isPlaced_) window_->SetPosition(corner.x, corner.y);
    window_->SetSize(settings.clientWidth, settings.clientHeight);
}

void Client2::AdoptWindowSize(int width, int height) {
    game::RenderSettings settings = game_->GetRenderSettings();
    settings.clientWidth = width;
    settings.clientHeight = height;
    game_->SetResolution(settings);
}

// Full screen always uses the desktop's resolution, whatever was requested. If the window is full screen already, it
// reports no new size, so the game's resolution is set here.
bool Client2::ResizeWindow(int width, int height, bool isFullScreen) {
    const platform::WindowHandle window = window_->GetNativeHandle();
    const platform::Size requested{width, height};
    if (!platform::SetFullScreen(window, isFullScreen)) return false;
    const bool wasFullScreen = std::exchange(isFullScreen_, isFullScreen);
    if (isFullScreen) {
        const platform::Size screen = platform::GetClientSize(window);
        if (screen != requested) AdoptWindowSize(screen.width, screen.height);
        return true;
    }
    // A window that has just left full screen has its former size again, but `window_` still stores the size of the
    // screen. If that is also the requested size, SetSize does nothing, so resize the window itself as well.
    return window_->SetSize(width, height) && (!wasFullScreen || platform::ResizeWindow(window, requested));
}

} // namespace kivo::client
