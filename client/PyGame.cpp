#include "client/PyGame.h"

#include "engine/common/ExceptHandlers.h"
#include "engine/common/Log.h"
#include "engine/framework/SharedString.h"
#include "engine/python/IPython.h"
#include "engine/script/Ref.h"
#include "engine/utils/IPerfSystem.h"
#include "engine/utils/XmlDoc.h"

#include <optional>

namespace kivo::pyclient {

using common::g_interfaces;
using common::LogLevel;
using common::LogPrint;

static bool FailInit(const char *message) {
    common::ExceptHandlers::Instance().ReportInitError(message);
    return false;
}

bool PyGame::InitGame() {
    if (!CppGame::InitGame()) return false;
    if (!python_) return true;
    LogPrint(LogLevel::Info, "Call script init.init().");
    const char *argument = params_.startArgument.c_str();
    if (python_->CallModuleFunction("init", "init", nullptr, nullptr, "(s)", argument) == 0) return true;
    return FailInit("Failed in script init.init()!");
}

bool PyGame::InitScript() {
    python::IPython *host = g_interfaces.python;
    if (!host) return true;
    if (!host->Start(GetRecordMode(), GetScriptRoot())) return FailInit("Failed to init Python module!");
    python_ = host;
    int port;
    (*params_.config)->GetAttributeInt("python", "DebugPort", port, 0);
    int result = port ? python_->StartDebugger(port) : 0;
    if (result < 0) common::LogWarning("Init debugger failed: %d", result);
    return true;
}

void PyGame::OnStarted() {
    CppGame::OnStarted();
    if (!python_) return;
    LogPrint(LogLevel::Info, "Call script init.start().");
    python_->CallModuleFunction("init", "start", nullptr, nullptr, "()");
}

void PyGame::Tick(float milliseconds) {
    std::optional<python::ScopedGIL> lock;
    if (python_) lock.emplace(*python_);
    CppGame::Tick(milliseconds);
}

// Only a plain function does; a game that wants to hear nothing sets a lambda.
bool PyGame::HearsErrors() {
    PyObject *found = nullptr;
    if (!python_ || python_->GetOptionalModuleAttr("game", "on_error", "O", &found) != 0) return false;
    python::Ref function = python::Ref::Take(found);
    if (!PyFunction_Check(found)) return false;
    const auto *object = reinterpret_cast<const PyFunctionObject *>(found);
    return std::string_view(PyString_AS_STRING(object->func_name)) != "<lambda>";
}

void PyGame::DeliverErrors() {
    Reports reports = TakeReports();
    if ((reports.errors.empty() && reports.warnings.empty()) || !HearsErrors()) return;
    for (const std::string &text : reports.errors) python_->AddGameEvent("on_error", "(s)", text.c_str());
    for (const std::string &text : reports.warnings) python_->AddGameEvent("on_warning", "(s)", text.c_str());
}

void PyGame::QueueScriptCommand(const char *text) {
    if (python_) python_->AddDebugInput(text);
}

static utils::IPerfTimer *FindTimer(const char *name) {
    utils::IPerfSystem *system = g_interfaces.perfSystem;
    return system && system->IsEnabled() ? system->GetTimer(name) : nullptr;
}

void PyGame::UpdateScript() {
    utils::ScopedPerfTimer timer(FindTimer("ScriptUpdate"));
    if (python_) python_->Update();
}

void PyGame::CallFrameFunction(const char *timerName, const char *function) {
    utils::ScopedPerfTimer timer(FindTimer(timerName));
    if (python_) python_->CallModuleFunction("render", function, nullptr, nullptr, "()");
}

// The modules follow, and their objects may be the last to hold script objects: the interpreter's lock stays here.
void PyGame::ShutdownScript() {
    if (!python_) return;
    LogPrint(LogLevel::Info, "Call script game.on_exit().");
    python_->CallModuleFunction("game", "on_exit", nullptr, nullptr, "()");
    python_->LockInterpreter();
    python_ = nullptr;
}

} // namespace kivo::pyclient
