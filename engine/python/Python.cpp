#include "engine/python/Python.h"

#include "engine/common/log/LogPrint.h"
#include "engine/common/memory/ObjectPool.h"
#include "engine/common/module/IInterfaceMgr.h"
#include "engine/framework/Clock.h"
#include "engine/framework/Thread.h"
#include "engine/game/IFileSystem.h"
#include "engine/game/ILibraryMgr.h"
#include "engine/game/loop/CallbackEvents.h"
#include "engine/python/BuiltinModules.h"
#include "engine/python/PythonApi.h"
#include "engine/python/Scope.h"
#include "engine/python/StandardModules.h"
#include "engine/python/replay/InputRecord.h"
#include "engine/python/sandbox/Sandbox.h"
#include "engine/script/Errors.h"
#include "engine/script/Host.h"
#include "engine/script/PyCallback.h"
#include "engine/scriptmodules/CycleDetection.h"
#include "engine/scriptmodules/ScriptDebugger.h"
#include "engine/scriptmodules/ScriptProfiler.h"
#include "engine/scriptmodules/TaggedDict.h"
#include "engine/scriptmodules/TinyXmlModule.h"
#include "engine/utils/profiling/IMemMonitor.h"
#include "engine/utils/profiling/IPerfSystem.h"
#include "engine/utils/xml/XmlDoc.h"

#include <algorithm>
#include <atomic>
#include <cinttypes>
#include <marshal.h>
#include <pydebug.h>

namespace kivo::python {

using common::g_interfaces;
using common::LogError;
using common::LogPrint;

Python &Python::Instance() {
    static Python host;
    return host;
}

const utils::XmlDoc *Python::GetConfig() const {
    return directory_ ? directory_->Get<utils::XmlDoc>("Config") : nullptr;
}

// Start-up

void Python::SetUpInterpreter(bool useThreads) {
    Py_NoSiteFlag = 1;
    Py_DontWriteBytecodeFlag = 1;
    Py_IgnoreEnvironmentFlag = 1;
    Py_OptimizeFlag = g_interfaces.scriptFileSystem && g_interfaces.scriptFileSystem->Exists("redirect.kvs");
    if (useThreads) PyEval_InitThreads();
    AddStandardModules();
    Py_Initialize();
}

bool Python::Start(game::RecordMode mode, const char *scriptRoot) {
    int division = 0;
    bool useThreads = false, optimize = false, hasOptimize = false;
    if (const utils::XmlDoc *config = GetConfig()) {
        (*config)->GetAttributeInt("python", "QnewFlag", division, 0);
        (*config)->GetAttributeBool("python", "ThreadEnable", useThreads, false);
        (*config)->GetAttributeBool("python", "Optimize", optimize, false);
        hasOptimize = (*config)->HasAttribute("python", "Optimize");
        _Py_QnewFlag = division;
    }
    scriptRoot_ = scriptRoot;
    SetUpInterpreter(useThreads);
    if (!Py_IsInitialized()) return false;
    // What the client was called with goes to init.init: it is not made for scripts that read options of their own.
    std::string program = scriptRoot_ + "/init.py";
    char *arguments[] = {program.data()};
    PySys_SetArgvEx(1, arguments, 0);
    thread_ = PyThreadState_Get();
    threadId_ = sys::CurrentThreadId();
    g_hostHooks.exit = [] {
        if (g_interfaces.game) g_interfaces.game->Exit();
    };
    CreateBuiltinModules();
    g_hostHooks.keepType = [](const PyTypeObject &type) { return Instance().NewType(&type); };
    isStarted_ = true;

    const bool hasRedirect = LoadRedirect();
    Py_OptimizeFlag = hasOptimize ? optimize : hasRedirect;
    SetSearchPath(hasRedirect);
    // The interpreter has asked for them when it began, without the game's own library.
    if (!Ref::Take(PyImport_ImportModule("encodings"))) PyErr_Clear();
    CreateTinyXmlModule();
    CreateTaggedDictModule();
    ReplaceClock();
    GuardThreadStacks();
    if (mode == game::RecordMode::Recording) StartInputRecord(*g_interfaces.eventRecorder);
    if (mode == game::RecordMode::Replaying) StartInputReplay(*g_interfaces.eventRecorder);
    if (!ImportInit()) return false;
    if (useThreads) {
        hasThreads_ = true;
        g_hostHooks.mainThread = thread_;
        PyEval_ReleaseThread(thread_);
    }
    return true;
}

// A game in archives brings compiled code that teaches the interpreter to import from them.
bool Python::LoadRedirect() {
    if (!g_interfaces.scriptFileSystem) return false;
    game::FilePtr file = g_interfaces.scriptFileSystem->Open("redirect.kvs");
    if (!file) return false;
    Scope scope(*this);
    Ref code = Ref::Take(PyMarshal_ReadObjectFromString(const_cast<char *>(file->GetData()), file->GetSize()));
    char name[] = "redirect";
    return code && Ref::Take(PyImport_ExecCodeModule(name, code.Get()));
}

void Python::SetSearchPath(bool hasRedirect) {
    Scope scope(*this);
    Ref path = Ref::Take(PyList_New(0));
    auto append = [&](const std::string &folder) {
        PyList_Append(path.Get(), Ref::Take(PyString_FromString(folder.c_str())).Get());
    };
    append(scriptRoot_);
    if (!hasRedirect)
        for (const char *folder : {"/lib", "/engine", "/engine/common"}) append(scriptRoot_ + folder);
    PyObject *old = PySys_GetObject(const_cast<char *>("path")); // the list stays the one that others may hold
    if (old && PyList_Check(old)) PyList_SetSlice(old, 0, PyList_GET_SIZE(old), path.Get());
}

bool Python::ImportInit() {
    PyObject *module;
    for (Py_ssize_t position = 0; PyDict_Next(PyImport_GetModuleDict(), &position, nullptr, &module);)
        startupModules_.insert(module);
    startupModules_.erase(PyImport_AddModule("__main__")); // the console's lines leave their names there
    initModule_ = Ref::Take(PyImport_ImportModule("init"));
    if (initModule_) return true;
    LogError("Load init module failed!");
    CheckScriptError();
    return false;
}

// Every frame

void Python::Update() {
    if (!isStarted_) return;
    Scope scope(*this);
    EndDroppedObjects();
    FollowProfiling();
    DetectBrokenObjects();
    {
        static utils::IPerfTimer *timer =
            g_interfaces.perfSystem ? g_interfaces.perfSystem->GetTimer("ScriptPlugin") : nullptr;
        utils::ScopedPerfTimer measure(timer && g_interfaces.perfSystem->IsEnabled() ? timer : nullptr);
        for (size_t i = 0; i < plugins_.size(); ++i) plugins_[i].update(0);
    }
    PySocketDebugger::Instance().Poll();
    RunDebugInput();
    CallModuleFunction("render", "logic", nullptr, nullptr, "()");
    for (; g_scriptErrorCount > 0; --g_scriptErrorCount)
        if (g_interfaces.game) g_interfaces.game->PostError("SCRIPT ERROR");
}

void Python::AddDebugInput(const common::SharedString &line) {
    if (line.Empty()) return;
    common::ScopedLock lock(debugInputLock_);
    debugInput_.push_back(line);
}

void Python::RunDebugInput() {
    std::vector<common::SharedString> lines;
    {
        // Without the lock from here on: a line may queue others.
        common::ScopedLock lock(debugInputLock_);
        lines.swap(debugInput_);
    }
    for (const common::SharedString &line : lines) {
        LogPrint(40, ">>>> %s", line.c_str());
        if (line.c_str()[0] != '$') {
            CallModuleFunction("game", "on_debug_input", nullptr, nullptr, "(s)", line.c_str());
            continue;
        }
        PyObject *names = PyModule_GetDict(PyImport_AddModule("__main__"));
        if (!Ref::Take(PyRun_String(line.c_str() + 1, Py_file_input, names, names))) CheckScriptError();
    }
}

// Plug-ins, events, types

static void *GetPythonApi(const char *version) { return const_cast<python_api_2_1 *>(FindPythonApi(version)); }

// All libraries are parts of the program, so that none has to be released when it turns out to be no plug-in.
bool Python::LoadPlugin(const char *name) {
    utils::ScopedMemMonitor monitor("Load plugin \"%s\"", name);
    auto *libraries = directory_ ? directory_->Get<game::ILibraryMgr>("ILibraryMgr_1.0") : nullptr;
    game::ILibraryLoader *library = libraries ? libraries->Load(name, false) : nullptr;
    if (!library) return false;
    if (auto init = reinterpret_cast<game::PluginInit>(library->GetSymbol("init_plugin"))) {
        Scope scope(*this);
        const PluginEntry *entry = init(GetPythonApi);
        if (!entry) {
            LogError("Plugin (%s) has not been initialized!", name);
            return false;
        }
        if (std::find(plugins_.begin(), plugins_.end(), *entry) == plugins_.end()) plugins_.push_back(*entry);
        return true;
    }
    // The older entry has no callbacks.
    auto init = reinterpret_cast<void (*)(game::PythonApiLookup)>(library->GetSymbol("init"));
    if (!init) return false;
    Scope scope(*this);
    init(GetPythonApi);
    return true;
}

void *Python::GetApi(const char *version) { return GetPythonApi(version); }

void Python::CheckError() { CheckScriptError(); }

std::string Python::DescribeLastError() {
    if (!Py_IsInitialized()) return {};
    Scope scope(*this);
    return python::DescribeLastError();
}

namespace {

// The events of one frame take no memory from the heap.
class PooledGameEvent final : public game::GameEvent<PyCallback> {
public:
    using GameEvent::GameEvent;
    void Release() override;
};
common::ObjectPool<PooledGameEvent> gameEvents;

void PooledGameEvent::Release() { gameEvents.Free(this); }

} // namespace

void Python::AddGameEvent(const char *function, const char *format, ...) {
    PyObject *callable = nullptr;
    int result = GetOptionalModuleAttr("game", function, "O", &callable);
    if (result < 0) LogError("AddGameEvent: get function \"%s\" failed!", function);
    if (result != 0 || !callable) return;
    Scope scope(*this);
    Ref owned = Ref::Take(callable);
    va_list list;
    va_start(list, format);
    Ref arguments = Ref::Take(Py_VaBuildValue(format, list));
    va_end(list);
    if (!arguments) {
        LogError("AddGameEvent: create args \"%s\" failed!", format);
        return;
    }
    if (auto *event = gameEvents.Alloc(PyCallback(callable, arguments.Get()))) g_interfaces.game->RegisterEvent(event);
}

PyTypeObject *Python::NewType(const PyTypeObject *type) {
    newTypes_.push_back(new PyTypeObject(*type));
    LogPrint(30, "NewType %s: %08" PRIXPTR, type->tp_name, reinterpret_cast<uintptr_t>(newTypes_.back()));
    return newTypes_.back();
}

// Watching

// The watchdog asks while the scripts' thread hangs. A script that runs in circles answers by itself, before its next
// step; one that waits inside a function of the engine does not, but then its frames stand still.
void Python::DumpScriptStack() {
    if (!isStarted_) return;
    if (sys::CurrentThreadId() == threadId_) return LogScriptStack();
    static std::atomic<bool> isOpen;
    isOpen = true;
    auto answer = [](void *) {
        if (isOpen.exchange(false)) LogScriptStack();
        return 0;
    };
    Py_AddPendingCall(answer, nullptr);
    for (int tries = 0; tries < 50 && isOpen; ++tries) sys::Sleep(10);
    if (isOpen.exchange(false)) LogScriptStack(thread_);
}

ScriptThreadInfo *Python::GetScriptThreadInfo() {
    if (!threadInfo_ && _PyThreadState_Current)
        threadInfo_ = {.threadId = sys::CurrentThreadId(),
                       .threadState = _PyThreadState_Current,
                       .evaluateFrame = reinterpret_cast<void *>(PyEval_EvalFrameEx),
                       .mark = 10266};
    return threadInfo_ ? &*threadInfo_ : nullptr;
}

void Python::CreateProfiler(const char *fileName) {
    Scope scope(*this);
    CreateScriptProfiler(fileName);
}

void Python::ReleaseProfiler() {
    Scope scope(*this);
    ReleaseScriptProfiler();
}

void Python::StartProfiler(bool immediate) { SetProfiling(true, immediate); }
void Python::StopProfiler(bool immediate) { SetProfiling(false, immediate); }

void Python::SetProfiling(bool run, bool immediate) {
    wantedProfiling_ = run;
    if (immediate) FollowProfiling();
}

void Python::FollowProfiling() {
    if (!wantedProfiling_) return;
    Scope scope(*this);
    *wantedProfiling_ ? StartScriptProfiler() : StopScriptProfiler();
    wantedProfiling_.reset();
}

int Python::StartDebugger(int port) {
    if (!isStarted_) return -1;
    Scope scope(*this);
    return PySocketDebugger::Instance().Start(uint16_t(port));
}

int Python::StopDebugger() { return PySocketDebugger::Instance().Stop() ? 0 : -1; }

// The end

void Python::ClearScriptModules() {
    // Clearing runs script code, which may change the table.
    std::vector<std::pair<std::string, Ref>> modules;
    PyObject *name, *module;
    for (Py_ssize_t position = 0; PyDict_Next(PyImport_GetModuleDict(), &position, &name, &module);)
        if (PyModule_Check(module) && PyString_Check(name) && !startupModules_.contains(module))
            modules.emplace_back(PyString_AS_STRING(name), Ref::Share(module));
    for (const auto &[name, module] : modules) {
        if (name == "threading") continue; // the interpreter still waits for its threads
        LogPrint(-10, "Clear module \"%s\"", name.c_str());
        _PyModule_Clear(module.Get());
    }
}

void Python::ReportGarbage() {
    PyObject *garbage = nullptr;
    if (GetModuleAttr("gc", "garbage", "O", &garbage) != 0) return;
    Ref list = Ref::Take(garbage);
    if (!PyList_Check(garbage) || PyList_GET_SIZE(garbage) == 0) return;
    LogPrint(30, "*** Python garbage: ***");
    for (Py_ssize_t i = 0; i < PyList_GET_SIZE(garbage); ++i) {
        Ref object = Ref::Share(PyList_GET_ITEM(garbage, i));
        Ref text = Ref::Take(PyObject_Repr(object.Get()));
        PyErr_Clear();
        LogPrint(30, "\t%08" PRIXPTR ": %s", reinterpret_cast<uintptr_t>(object.Get()),
                 text ? PyString_AsString(text.Get()) : "?");
    }
}

static void LeaveSandbox() {
    if (Sandbox::Instance().IsEntered()) Sandbox::Instance().Exit();
    CheckScriptError();
    Sandbox::Instance().Clear();
}

void Python::Prerelease() {
    if (!isStarted_) return;
    Scope scope(*this);
    StopDebugger();
    for (size_t i = 0; i < plugins_.size(); ++i) plugins_[i].shutdown(0);
    StopScriptProfiler();
    ReleaseScriptProfiler();
    LeaveSandbox(); // while the functions that put things back still have their modules
    initModule_ = {};
    ClearScriptModules();
    char lastTraceback[] = "last_traceback";
    PySys_SetObject(lastTraceback, Py_None);
    SetCycleDetection(false);
    PyGC_Collect();
    PyGC_Collect();
    EndDroppedObjects();
    if (g_interfaces.game) g_interfaces.game->CancelAllDelayExec(); // what scripts have queued as they went
    ReportGarbage();
}

// The interpreter ends when the scripts' threads have ended. Whoever has waited for some seconds learns for which.
static void NameLastingThreads() {
    PyObject *module = PyDict_GetItemString(PyImport_GetModuleDict(), "threading");
    if (!module) return;
    constexpr char lasting[] = "[thread.name for thread in enumerate() if not thread.daemon and "
                               "thread is not currentThread() and (thread.join(3) or thread.isAlive())]";
    PyObject *names = PyModule_GetDict(module);
    const Ref found = Ref::Take(PyRun_String(lasting, Py_eval_input, names, names));
    const Ref text = found && PyList_Size(found.Get()) > 0 ? Ref::Take(PyObject_Repr(found.Get())) : Ref();
    if (text) common::LogWarning("The scripts' threads still run: %s", PyString_AsString(text.Get()));
    PyErr_Clear();
}

void Python::Release() {
    if (!Py_IsInitialized()) return;
    LockInterpreter(); // for good
    LeaveSandbox();
    isStarted_ = hasThreads_ = false;
    NameLastingThreads();
    EndDroppedObjects();
    Py_Finalize();
    g_interpreterEnded = true;
}

} // namespace kivo::python
