#include "engine/python/ScriptDebugging.h"

#include "engine/common/log/LogPrint.h"
#include "engine/framework/Clock.h"
#include "engine/python/Scope.h"
#include "engine/script/Errors.h"
#include "engine/script/ScriptCall.h"
#include "engine/scriptmodules/ScriptDebugger.h"
#include "engine/scriptmodules/ScriptProfiler.h"

#include <atomic>
#include <pythread.h>

namespace kivo::python {

void ScriptDebugging::AddInput(const common::SharedString &line) {
    if (line.Empty()) return;
    common::ScopedLock lock(inputLock_);
    input_.push_back(line);
}

void ScriptDebugging::RunInput() {
    PySocketDebugger::Instance().Poll();
    std::vector<common::SharedString> lines;
    {
        // Run the lines without the lock, because they may queue others.
        common::ScopedLock lock(inputLock_);
        lines.swap(input_);
    }
    for (const common::SharedString &line : lines) {
        common::LogPrint(40, ">>>> %s", line.c_str());
        if (line.c_str()[0] != '$') {
            host_.CallModuleFunction("game", "on_debug_input", nullptr, nullptr, "(s)", line.c_str());
            continue;
        }
        const ScriptCall call;
        PyObject *names = PyModule_GetDict(PyImport_AddModule("__main__"));
        PyCompilerFlags flags{PyCF_SOURCE_IS_UTF8}; // for u"..." in the line
        if (!Ref::Take(PyRun_StringFlags(line.c_str() + 1, Py_file_input, names, names, &flags))) CheckScriptError();
    }
}

void ScriptDebugging::SetProfiling(bool run, bool immediate) {
    wantedProfiling_ = run;
    if (immediate) ApplyProfiling();
}

void ScriptDebugging::ApplyProfiling() {
    if (!wantedProfiling_) return;
    Scope scope(host_);
    *wantedProfiling_ ? StartScriptProfiler() : StopScriptProfiler();
    wantedProfiling_.reset();
}

// A script in an endless loop logs its own stack, before its next instruction. A script that waits inside an engine
// function cannot do that, but its frames do not change, so this thread can read them.
void ScriptDebugging::DumpStack(PyThreadState &scripts) {
    const common::ILog *log = common::g_interfaces.log;
    if (log && log->IsInCrash()) return LogScriptStack(PyGILState_GetThisThreadState());
    if (PyThread_get_thread_ident() == scripts.thread_id) return LogScriptStack();
    static std::atomic<bool> isOpen;
    isOpen = true;
    auto answer = [](void *) {
        if (isOpen.exchange(false)) LogScriptStack();
        return 0;
    };
    Py_AddPendingCall(answer, nullptr);
    for (int tries = 0; tries < 50 && isOpen; ++tries) sys::Sleep(10);
    if (!isOpen.exchange(false)) return;
    LogScriptStack(&scripts);
    const bool hasReleasedLock = host_.HasLock() && _PyThreadState_Current != &scripts;
    if (hasReleasedLock) LogOtherThreads(scripts);
}

// Another thread may hold what the scripts are waiting for, such as the import lock.
void ScriptDebugging::LogOtherThreads(const PyThreadState &scripts) {
    const ScopedGIL lock(host_);
    for (auto *thread = PyInterpreterState_ThreadHead(scripts.interp); thread; thread = PyThreadState_Next(thread)) {
        if (thread == &scripts || !thread->frame) continue;
        common::LogPrint<kScriptChannel>(40, "Thread %ld:", thread->thread_id);
        LogScriptStack(thread);
    }
}

} // namespace kivo::python
