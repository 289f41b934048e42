#include "engine/python/ScriptThreads.h"

#include "engine/common/log/LogPrint.h"
#include "engine/script/Errors.h"
#include "engine/script/Host.h"
#include "engine/script/Ref.h"
#include "engine/script/WrapFunction.h"
#include "engine/scriptmodules/DebugModule.h"
#include "platform/Process.h"
#include "platform/Signals.h"

#include <algorithm>
#include <chrono>
#include <thread>
#include <vector>

namespace kivo::python {

namespace {

struct ScriptThread {
    long id;
    PyObject *joinable; // the `threading.Thread` to wait for when the game ends; null for a daemon
};
std::vector<ScriptThread> threads;
int forks = 0; // between the game and this copy of it; 0 in the game

// Returns the Thread object, unless it is a daemon: what `threading` starts is a method of that object.
PyObject *FindJoinable(PyObject *function) {
    PyObject *object = PyMethod_Check(function) ? PyMethod_GET_SELF(function) : nullptr;
    const Ref daemon = Ref::Take(object ? PyObject_GetAttrString(object, "daemon") : nullptr);
    PyErr_Clear();
    return daemon.Get() == Py_False ? object : nullptr;
}

PyObject *RunThread(PyObject *function, PyObject *arguments, PyObject *keywords) {
    platform::UseSignalStack();
    const long id = _PyThreadState_Current->thread_id;
    threads.push_back({id, FindJoinable(function)});
    const int forksBefore = forks;
    PyObject *result = PyObject_Call(function, arguments, keywords);
    if (forks != forksBefore) EndForkedCopy(CheckScriptError()); // nothing else runs in a forked copy
    EndThreadOutput();
    std::erase_if(threads, [id](const ScriptThread &thread) { return thread.id == id; });
    return result;
}

// Replaces start_new_thread(function, arguments[, keywords]). Lets the original function report errors in the
// arguments.
PyObject *StartThread(PyObject *original, PyObject *call) {
    static PyMethodDef run = {"run", PyCFunction(reinterpret_cast<void (*)()>(RunThread)),
                              METH_VARARGS | METH_KEYWORDS};
    if (PyTuple_GET_SIZE(call) == 0 || !PyCallable_Check(PyTuple_GET_ITEM(call, 0)))
        return PyObject_CallObject(original, call);
    const Ref tracked = Ref::Take(PyCFunction_New(&run, PyTuple_GET_ITEM(call, 0)));
    const Ref first = Ref::Take(tracked ? PyTuple_Pack(1, tracked.Get()) : nullptr);
    const Ref rest = Ref::Take(first ? PyTuple_GetSlice(call, 1, PyTuple_GET_SIZE(call)) : nullptr);
    const Ref changed = Ref::Take(rest ? PySequence_Concat(first.Get(), rest.Get()) : nullptr);
    return changed ? PyObject_CallObject(original, changed.Get()) : nullptr;
}

void YieldToThreads() {
    Py_BEGIN_ALLOW_THREADS;
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
    Py_END_ALLOW_THREADS;
}

bool HasJoinableThreads() { return std::ranges::any_of(threads, &ScriptThread::joinable); }

// Whether any thread is importing. Python only lets one thread at a time import.
bool IsImportLocked() {
    char name[] = "lock_held";
    const Ref isHeld = Ref::Take(PyObject_CallMethod(PyImport_AddModule("imp"), name, nullptr));
    PyErr_Clear();
    return isHeld.Get() == Py_True;
}

// Takes the import lock from a thread that is stuck in an import.
void TakeImportLock() {
    _PyImport_ReInitLock();
    while (_PyImport_ReleaseLock() > 0) continue; // if that import was nested, the lock now belongs to this thread
}

// Waits while the condition holds, up to `limit`. If the machine stalls for some seconds, they are not counted.
template <class Condition>
void WaitWhile(Condition condition, std::chrono::milliseconds limit) {
    using Clock = std::chrono::steady_clock;
    constexpr Clock::duration longestWait = std::chrono::milliseconds(100);
    Clock::duration left = limit;
    while (condition() && left > Clock::duration::zero()) {
        const auto begin = Clock::now();
        YieldToThreads();
        left -= std::min(Clock::now() - begin, longestWait);
    }
}

void LogRunningThreads() {
    std::vector<Ref> lasting; // keeps them alive, because other threads run while the names are read
    for (const ScriptThread &thread : threads)
        if (thread.joinable) lasting.push_back(Ref::Share(thread.joinable));
    if (lasting.empty()) return;
    const Ref names = Ref::Take(PyList_New(0));
    for (const Ref &thread : lasting)
        if (const Ref name = Ref::Take(PyObject_GetAttrString(thread.Get(), "name")))
            PyList_Append(names.Get(), name.Get());
    const Ref text = Ref::Take(PyObject_Repr(names.Get()));
    if (text) common::LogWarning("The scripts' threads still run: %s", PyString_AsString(text.Get()));
    PyErr_Clear();
}

} // namespace

void TrackThreads() {
    platform::InstallForkHandlers({.inChild = [] { ++forks; }});
    static PyMethodDef functions[] = {{"start_new_thread", StartThread, METH_VARARGS},
                                      {"start_new", StartThread, METH_VARARGS}};
    for (PyMethodDef &function : functions) WrapFunction("thread", function);
}

void WaitForThreads() {
    WaitWhile(HasJoinableThreads, std::chrono::seconds(3));
    LogRunningThreads();
    WaitWhile(IsImportLocked, std::chrono::seconds(3)); // the exit functions may import, too
    if (IsImportLocked()) TakeImportLock();
}

void EndThreads() {
    if (threads.empty()) return;
    _Py_CheckInterval = 0; // so that they notice it before their next instruction, not up to 100 later
    _Py_Ticker = 0;
    for (const ScriptThread &thread : threads) PyThreadState_SetAsyncExc(thread.id, PyExc_SystemExit);
    YieldToThreads();
    WaitWhile(HasJoinableThreads, std::chrono::seconds(1)); // time for their `finally` blocks
    if (!threads.empty()) TakeImportLock();
}

bool HasThreads() { return !threads.empty(); }

bool IsForkedCopy() { return forks > 0; }

void EndForkedCopy(int exitCode) {
    std::fflush(nullptr); // what the script has written
    platform::EndProcess(exitCode);
}

bool IsGameThread() { return IsMainThread() && !IsForkedCopy(); }

} // namespace kivo::python
