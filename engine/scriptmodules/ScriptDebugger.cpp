#include "engine/scriptmodules/ScriptDebugger.h"

#include "engine/common/log/LogPrint.h"
#include "engine/script/Errors.h"
#include "engine/script/Ref.h"
#include "engine/scriptmodules/ScriptProfiler.h"

#include <utility>

namespace kivo::python {

PySocketDebugger &PySocketDebugger::Instance() {
    static PySocketDebugger debugger;
    return debugger;
}

int PySocketDebugger::Start(uint16_t port) {
    if (Ref::Take(PyImport_ImportModule("jdb"))) return SocketDebugger::Start(port);
    PrintScriptError();
    return -6;
}

bool PySocketDebugger::Accept() {
    if (!SocketDebugger::Accept()) return false;
    char start[] = "start";
    Ref jdb = Ref::Take(PyImport_ImportModule("jdb"));
    if (jdb) Ref::Take(PyObject_CallMethod(jdb.Get(), start, nullptr));
    CheckScriptError();
    return true;
}

void PySocketDebugger::OnDisconnect() {
    SocketDebugger::OnDisconnect();
    PyEval_SetTrace(nullptr, nullptr);
}

int PySocketDebugger::Poll() {
    if (wantsStart_ || wantsStop_) CreateScriptProfiler("profiler.dat");
    if (std::exchange(wantsStart_, false)) {
        common::LogPrint(30, "profile start");
        StartScriptProfiler();
    }
    if (std::exchange(wantsStop_, false)) {
        common::LogPrint(30, "profile stop");
        StopScriptProfiler();
    }
    return SocketDebugger::Poll();
}

// Lets the scripts' other threads run in the meantime.
void PySocketDebugger::OnWaiting() {
    Py_BEGIN_ALLOW_THREADS;
    SocketDebugger::OnWaiting();
    Py_END_ALLOW_THREADS;
}

} // namespace kivo::python
