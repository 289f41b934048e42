#include "engine/pyclient/PyGame.h"

#include "engine/common/ExceptHandlers.h"
#include "engine/common/SharedString.h"
#include "engine/common/log/DebugPrintf.h"
#include "engine/common/log/LogPrint.h"
#include "engine/game/loop/CallbackEvents.h"
#include "engine/render/ID3DDevice.h"
#include "engine/script/Errors.h"
#include "engine/script/Ref.h"
#include "engine/toolkit/IEventListeners.h"
#include "engine/utils/IUtils.h"
#include "engine/utils/profiling/IMemMonitor.h"
#include "engine/utils/profiling/PerfScope.h"
#include "engine/utils/xml/XmlFields.h"
#include "platform/Window.h"

#include <optional>

namespace kivo::pyclient {

using common::g_interfaces;
using common::LogLevel;
using common::LogPrint;

static bool FailInit(const char *message) {
    common::ExceptHandlers::Instance().ReportInitError(message, g_interfaces.python->DescribeLastError());
    return false;
}

// --- start and end

bool PyGame::InitGame() {
    AddUi(ui_);
    if (!CppGame::InitGame()) return false;
    if (!python_) return true;
    if (g_interfaces.d3dDevice) g_interfaces.d3dDevice->AddDeviceCallback(&deviceCallback_);
    if (g_interfaces.utils) g_interfaces.utils->NotifyMemoryProfiler(python_->GetScriptThreadInfo());
    LogPrint(LogLevel::Info, "Call script init.init().");
    const char *argument = params_.startArgument.c_str();
    if (python_->CallModuleFunction("init", "init", nullptr, nullptr, "(s)", argument) == 0) return true;
    return FailInit("Failed in script init.init()!");
}

bool PyGame::InitScript() {
    python::IPython *host = g_interfaces.python;
    if (!host) return true;
    utils::ScopedMemMonitor monitor("Init python");
    if (!host->Start(GetRecordMode(), GetScriptRoot())) return FailInit("Failed to init Python module!");
    python_ = host;
    const int port = xml::Int(params_.config->FindChild("python"), "DebugPort");
    int result = port ? python_->StartDebugger(port) : 0;
    if (result < 0) common::LogWarning("Init debugger failed: %d", result);
    StartWatchdog();
    return true;
}

void PyGame::StartWatchdog() {
    const std::chrono::milliseconds bound(xml::Int(params_.config->FindChild("python"), "DeadLoopBoundTime"));
    if (bound.count() <= 0) return;
    watchdog_.Start(bound, [host = python_] {
        common::LogError("*********Dead loop**************\n");
        host->DumpScriptStack();
    });
}

void PyGame::OnStarted() {
    CppGame::OnStarted();
    if (!python_) return;
    LogPrint(LogLevel::Info, "Call script init.start().");
    if (python_->GetOptionalModuleAttr("init", "start", nullptr, nullptr) == 1)
        common::DebugPrintf("The script init has no function start"); // it is optional
    python_->CallModuleFunction("init", "start", nullptr, nullptr, "()");
}

// Keeps the interpreter's lock, because the modules end next, and their objects may hold the last references to script
// objects.
void PyGame::ShutdownScript() {
    if (!python_) return;
    if (g_interfaces.d3dDevice) g_interfaces.d3dDevice->RemoveDeviceCallback(&deviceCallback_);
    LogPrint(LogLevel::Info, "Call script game.on_exit().");
    CallIfRunning("on_exit");
    python_->EndScripts();
    watchdog_.Stop();
    python_->LockInterpreter();
    python_ = nullptr;
}

// --- every frame

// Everything that updates or searches the engine's objects needs the interpreter's lock, because they hold and call
// script objects. The scripts' own threads run while the device draws and while the game waits for the next frame.
template <class Step>
void PyGame::Locked(Step step) {
    std::optional<python::ScopedGIL> lock;
    if (python_) lock.emplace(*python_);
    step();
}

void PyGame::FinishLastFrame() {
    Locked([this] { CppGame::FinishLastFrame(); });
}

void PyGame::Tick(float milliseconds) {
    Locked([&] { CppGame::Tick(milliseconds); });
}

void PyGame::UpdateAudio() {
    Locked([this] { CppGame::UpdateAudio(); });
}

void PyGame::ComposeFrame(float milliseconds) {
    Locked([&] { CppGame::ComposeFrame(milliseconds); });
}

void PyGame::SavePicture(render::IRenderer &renderer) {
    Locked([&] { CppGame::SavePicture(renderer); });
}

// Whether the game wants to get errors: only if on_error is an ordinary function. To get none, a game sets a lambda.
bool PyGame::HasErrorHandler() {
    PyObject *found = nullptr;
    const int result = python_ ? python_->GetOptionalModuleAttr("game", "on_error", "O", &found) : 1;
    hasSearchFailed_ = result < 0;
    if (result != 0) return false;
    python::Ref function = python::Ref::Take(found);
    if (!PyFunction_Check(found)) return false;
    const auto *object = reinterpret_cast<const PyFunctionObject *>(found);
    return std::string_view(PyString_AS_STRING(object->func_name)) != "<lambda>";
}

void PyGame::DeliverErrors() {
    const Reports delivered = std::exchange(undeliveredReports_, {});
    const int scriptErrors = python::g_scriptErrorCount;
    keepsReports_ = false; // or the game would get what it logs itself, and more in each frame
    for (const std::string &text : delivered.errors) CallIfRunning("on_error", "(s)", text.c_str());
    for (const std::string &text : delivered.warnings) CallIfRunning("on_warning", "(s)", text.c_str());
    keepsReports_ = true;
    if (!delivered.errors.empty() || !delivered.warnings.empty())
        TakeNewCounts(); // keeps them out of the window's title
    // If the game's function fails, report that only once.
    python::g_scriptErrorCount = std::min(python::g_scriptErrorCount, scriptErrors + 1);

    Reports reports = TakeReports();
    // A failed search for on_error is a script error itself. Drop it, or it would cause another search in every frame.
    if (hasSearchFailed_) {
        const auto own = std::ranges::find(reports.errors, "SCRIPT ERROR");
        if (own != reports.errors.end()) {
            reports.errors.erase(own);
            hasSearchFailed_ = false;
        }
    }
    if ((reports.errors.empty() && reports.warnings.empty()) || !HasErrorHandler()) return;
    undeliveredReports_ = std::move(reports);
    TakeNewCounts(); // the game has them, so the player need not see them
}

void PyGame::QueueScriptCommand(const char *text) {
    if (python_) python_->AddDebugInput(text);
}

void PyGame::UpdateScript() {
    utils::PerfScope<"ScriptUpdate"> scope;
    if (python_) python_->Update();
}

static void CallRender(python::IPython *python, const char *function) {
    if (python) python->CallModuleFunction("render", function, nullptr, nullptr, "()");
}

void PyGame::PostLogic() {
    utils::PerfScope<"ScriptUpdate"> scope;
    CallRender(python_, "post_logic");
    if (python_) python_->FinishFrame();
}

void PyGame::PreWorldRender() {
    utils::PerfScope<"ScriptRender"> scope;
    CallRender(python_, "render");
}

void PyGame::PostWorldRender() {
    utils::PerfScope<"ScriptRender"> scope;
    CallRender(python_, "post_world_render");
}

// --- the device and its pictures

void PyGame::DeviceCallback::OnDeviceLost() { CallRender(g_interfaces.python, "on_device_lost"); }
void PyGame::DeviceCallback::OnDeviceReset() { CallRender(g_interfaces.python, "on_device_restored"); }

namespace {

struct CaptureFinish {
    void Invoke() const { CallGame(g_interfaces.python, "on_capture_finish"); }
    bool IsSame(const void *) const { return false; }
};

} // namespace

common::IEvent *PyGame::MakeCaptureEvent(common::AsyncData &task) {
    return new common::AsyncEvent<CaptureFinish>(task, {});
}

// --- what happens to the application

void PyGame::Pause() {
    CallIfStarted("on_pause");
    CppGame::Pause();
}

void PyGame::Resume() {
    CppGame::Resume();
    CallIfStarted("on_resume");
}

void PyGame::EnterBackground() {
    CallIfStarted("on_background");
    CppGame::EnterBackground();
}

void PyGame::OnRegisterPushService(const char *token, const char *error) {
    CallIfStarted("on_register_push_service", "(ss)", token, error);
}

void PyGame::OnNetworkChanged(int before, int now) { CallIfStarted("on_network_changed", "(ii)", before, now); }

// Also stores the text, for scripts that start later and ask for it.
void PyGame::OnQuickActions(const char *action, int value) {
    CallIfStarted("on_quick_actions", "(si)", action, value);
    SetQuickActionText(action);
}

void PyGame::OnLocationUpdated(const toolkit::LocationInfo &location) {
    CallIfStarted("on_location_updated", "({sdsdsd})", "latitude", location.latitude, "longitude", location.longitude,
                  "timestamp", location.timestamp);
}

void PyGame::OnMemoryWarning() { CallIfStarted("on_memory_warning"); }
void PyGame::OnCarelinkTokenOverdue() { CallIfStarted("on_carelink_token_overdue"); }
void PyGame::OnGmWebWillClose() { CallIfStarted("on_gm_web_will_close"); }
void PyGame::OnActivated(bool active) { CallIfStarted(active ? "on_activated" : "on_deactivated"); }
void PyGame::OnScreenShot(const char *path) { CallIfStarted("on_screen_shot", "(s)", path); }

// --- what happens to windows and desktop

void PyGame::OnCloseQuery() {
    const bool asks = python_ && GetRecordMode() != game::RecordMode::Replaying &&
                      python_->GetOptionalModuleAttr("game", "close_query", nullptr, nullptr) == 0;
    if (!asks) {
        CppGame::OnCloseQuery();
        return;
    }
    LogPrint(LogLevel::Info, "Call script game.close_query().");
    CallIfRunning("close_query");
    watchdog_.Stop();
}

void PyGame::OnCloseWindow(int window) { CallIfRunning("close_window", "(i)", window); }

void PyGame::OnSizeMoveChange(uint32_t end, uint32_t wParam, uint32_t lParam) {
    CallIfRunning("on_sizemove_change_msg", "(III)", end, wParam, lParam);
}

void PyGame::OnMouseEnterLeave(bool enter) {
    CppGame::OnMouseEnterLeave(enter);
    CallIfRunning(enter ? "on_mouse_enter" : "on_mouse_leave");
}

void PyGame::OnWindowResize(int width, int height) { CallIfRunning("on_window_resize", "(ii)", width, height); }
void PyGame::OnDesktopResized(int width, int height) { CallIfRunning("on_desktop_resized", "(ii)", width, height); }

void PyGame::OnDesktopWorkAreaChanged(const platform::Rect &area) {
    CallIfRunning("on_desktop_work_area_changed", "(iiii)", area.left, area.top, area.right, area.bottom);
}

} // namespace kivo::pyclient
