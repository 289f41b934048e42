#include "engine/python/Python.h"

#include "engine/common/log/LogPrint.h"
#include "engine/common/module/IInterfaceMgr.h"
#include "engine/framework/Thread.h"
#include "engine/game/IFileSystem.h"
#include "engine/game/IGame.h"
#include "engine/game/ILibraryMgr.h"
#include "engine/python/BuiltinModules.h"
#include "engine/python/Finalizers.h"
#include "engine/python/PythonApi.h"
#include "engine/python/Scope.h"
#include "engine/python/ScriptThreads.h"
#include "engine/python/StandardModules.h"
#include "engine/python/replay/InputRecord.h"
#include "engine/python/sandbox/Sandbox.h"
#include "engine/script/Errors.h"
#include "engine/script/Host.h"
#include "engine/scriptmodules/CycleDetection.h"
#include "engine/scriptmodules/DebugModule.h"
#include "engine/scriptmodules/ScriptDebugger.h"
#include "engine/scriptmodules/ScriptProfiler.h"
#include "engine/scriptmodules/TaggedDict.h"
#include "engine/scriptmodules/TinyXmlModule.h"
#include "engine/utils/profiling/IMemMonitor.h"
#include "engine/utils/profiling/IPerfSystem.h"
#include "engine/utils/xml/XmlFields.h"
#include "platform/Process.h"

#include <cinttypes>
#include <pydebug.h>

namespace kivo::python {

using common::g_interfaces;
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
    Py_FrozenFlag = 1; // no warnings: players have no installed interpreter
    Py_OptimizeFlag = g_interfaces.scriptFileSystem && g_interfaces.scriptFileSystem->Exists("redirect.kvs");
    if (useThreads) PyEval_InitThreads();
    AddStandardModules();
    Py_FileSystemDefaultEncoding = "utf-8"; // for all file names, whatever the player's locale
    Py_Initialize();
}

// Interrupts a script that never returns. The traceback shows where it was, and the game ends normally.
static int RaiseInterrupt(void *) {
    if (!platform::IsInterruptRequested()) return 0; // the script has returned in the meantime
    PyErr_SetNone(PyExc_KeyboardInterrupt);
    return -1;
}

bool Python::Start(game::RecordMode mode, const char *scriptRoot) {
    const utils::XmlDoc *config = GetConfig();
    const utils::XmlDoc settings = config ? config->FindChild("python") : utils::XmlDoc();
    if (config) _Py_QnewFlag = xml::Int(settings, "QnewFlag");
    const bool useThreads = xml::Bool(settings, "ThreadEnable");
    SetUpInterpreter(useThreads);
    if (!Py_IsInitialized()) return false;
    // Scripts get the client's command line through init.init. It is not put into sys.argv, because it is not meant for
    // scripts that parse options of their own.
    std::string program = scriptRoot + std::string("/init.py");
    char *arguments[] = {program.data()};
    PySys_SetArgvEx(1, arguments, 0);
    // Otherwise sys.executable would be some `python` on the player's machine, which is a different interpreter.
    char executable[] = "executable";
    PySys_SetObject(executable, Ref::Take(PyString_FromString("")).Get());
    thread_ = PyThreadState_Get();
    g_hostHooks.exit = [](int code) {
        if (IsForkedCopy()) EndForkedCopy(code);
        if (g_interfaces.game) g_interfaces.game->Exit();
    };
    g_hostHooks.beginCall = [] {
        if (g_interfaces.game) g_interfaces.game->BeginScriptCall();
    };
    g_hostHooks.endCall = [] {
        if (IsForkedCopy()) EndForkedCopy(CheckScriptError());
        if (g_interfaces.game) g_interfaces.game->EndScriptCall();
    };
    platform::SetInterruptHandler([] { Py_AddPendingCall(RaiseInterrupt, nullptr); });
    g_hostHooks.mainThread = thread_;
    g_hostHooks.hasThreads = HasThreads;
    scriptRoot_ = g_hostHooks.scriptRoot = scriptRoot;
    g_hostHooks.addModule = [](const char *name) { Instance().modules_.OnBuiltInModule(Instance().scriptRoot_, name); };
    CreateBuiltinModules();
    g_hostHooks.keepType = [](const PyTypeObject &type) { return Instance().NewType(&type); };
    TrackThreads();
    RunFinalizersOnMainThread();
    isStarted_ = true;

    const bool hasRedirect = GameModules::SetSource(scriptRoot);
    for (const _inittab *module = PyImport_Inittab; module->name; ++module)
        modules_.OnBuiltInModule(scriptRoot, module->name);
    Py_OptimizeFlag = settings->HasAttribute({}, "Optimize") ? xml::Bool(settings, "Optimize") : hasRedirect;
    // The interpreter has already tried this at its start, but without the game's own library in the search path.
    if (!Ref::Take(PyImport_ImportModule("encodings"))) PyErr_Clear();
    CreateTinyXmlModule();
    CreateTaggedDictModule();
    ReplaceClock();
    if (mode == game::RecordMode::Recording) StartInputRecord(*g_interfaces.eventRecorder);
    if (mode == game::RecordMode::Replaying) StartInputReplay(*g_interfaces.eventRecorder);
    if (!modules_.ImportInit()) return false;
    if (useThreads) {
        hasThreads_ = true;
        PyEval_ReleaseThread(thread_);
    }
    return true;
}

// Every frame

void Python::Update() {
    if (!isStarted_) return;
    Scope scope(*this);
    EndDroppedObjects();
    debugging_.ApplyProfiling();
    DetectBrokenObjects();
    {
        static utils::IPerfTimer *timer =
            g_interfaces.perfSystem ? g_interfaces.perfSystem->GetTimer("ScriptPlugin") : nullptr;
        utils::ScopedPerfTimer measure(timer && g_interfaces.perfSystem->IsEnabled() ? timer : nullptr);
        plugins_.Update();
    }
    debugging_.RunInput();
    CallModuleFunction("render", "logic", nullptr, nullptr, "()");
    LogRepeatedErrors(Repeated::Due);
    for (; g_scriptErrorCount > 0; --g_scriptErrorCount)
        if (g_interfaces.game) g_interfaces.game->PostError("SCRIPT ERROR");
}

void Python::FinishFrame() {
    if (!isStarted_) return;
    Scope scope(*this);
    plugins_.FinishFrame();
}

// Plug-ins, errors, types

bool Python::LoadPlugin(const char *name) {
    utils::ScopedMemMonitor monitor("Load plugin \"%s\"", name);
    auto *libraries = directory_ ? directory_->Get<game::ILibraryMgr>("ILibraryMgr_1.0") : nullptr;
    game::ILibraryLoader *library = libraries ? libraries->Load(name, false) : nullptr;
    if (!library) return false;
    Scope scope(*this);
    return plugins_.Add(*library, name);
}

void *Python::GetApi(const char *version) { return const_cast<python_api_2_1 *>(FindPythonApi(version)); }

void Python::CheckError() { CheckScriptError(); }

std::string Python::DescribeLastError() {
    if (!Py_IsInitialized()) return {};
    Scope scope(*this);
    return python::DescribeLastError();
}

PyTypeObject *Python::NewType(const PyTypeObject *type) {
    newTypes_.push_back(new PyTypeObject(*type));
    LogPrint(30, "NewType %s: %08" PRIXPTR, type->tp_name, reinterpret_cast<uintptr_t>(newTypes_.back()));
    return newTypes_.back();
}

// Profiler and debugger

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

int Python::StartDebugger(int port) {
    if (!isStarted_) return -1;
    Scope scope(*this);
    return PySocketDebugger::Instance().Start(uint16_t(port));
}

int Python::StopDebugger() { return PySocketDebugger::Instance().Stop() ? 0 : -1; }

// The end

void Python::EndScripts() {
    if (!isStarted_) return;
    Scope scope(*this);
    WaitForThreads();
    CallModuleFunction("sys", "exitfunc", nullptr, nullptr, "()"); // also runs the functions of `atexit`
    EndDroppedObjects(); // while all modules and daemon threads still work: the objects may save something
    EndThreads();
    EndDroppedObjects(); // objects from the threads' `finally` blocks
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
    plugins_.ShutDown();
    StopScriptProfiler();
    ReleaseScriptProfiler();
    LeaveSandbox(); // while the functions that restore settings still have their modules
    modules_.Clear();
    char lastTraceback[] = "last_traceback";
    PySys_SetObject(lastTraceback, Py_None);
    SetCycleDetection(false);
    PyGC_Collect();
    EndDroppedObjects();
    PyGC_Collect();
    if (g_interfaces.game) g_interfaces.game->CancelAllDelayExec(); // queued by scripts during this shutdown
    GameModules::ReportGarbage();
}

void Python::Release() {
    if (!Py_IsInitialized()) return;
    LockInterpreter(); // never unlocked again
    LeaveSandbox();
    isStarted_ = hasThreads_ = false;
    EndDroppedObjects();
    LogRepeatedErrors(Repeated::All);
    EndScriptOutput();
    if (!HasThreads()) { // threads would still use it, and cannot run without the lock
        // Py_Finalize would otherwise wait for threads without a limit, and run the exit functions again.
        if (PyDict_DelItemString(PyImport_GetModuleDict(), "threading") != 0) PyErr_Clear();
        char exitFunction[] = "exitfunc";
        PySys_SetObject(exitFunction, nullptr);
        Py_Finalize();
    }
    g_interpreterEnded = true;
}

} // namespace kivo::python
