#pragma once

#include "engine/script/Interpreter.h"

#include <string>

namespace kivo::python {

// What the binding layer asks of the script host, which fills it in. Bindings work without either.
struct HostHooks {
    // A script has raised SystemExit, with this code for whoever started the process.
    void (*exit)(int code) = nullptr;
    // A call from the engine into scripts begins, and ends: see ScriptCall.
    void (*beginCall)() = nullptr;
    void (*endCall)() = nullptr;
    // The thread that runs the game, and on which script objects end. Without one, scripts have no other.
    PyThreadState *mainThread = nullptr;
    // Whether such threads are left.
    bool (*hasThreads)() = nullptr;
    // A copy of the type that lasts as long as the process.
    PyTypeObject *(*keepType)(const PyTypeObject &type) = nullptr;
    // A module of the engine begins, or goes on.
    void (*addModule)(const char *name) = nullptr;
    std::string scriptRoot; // the folder of the game's own scripts
};
inline HostHooks g_hostHooks;

// Whether the script that runs is the game's, and not a thread of its own. Under the interpreter's lock.
inline bool IsMainThread() { return !g_hostHooks.mainThread || _PyThreadState_Current == g_hostHooks.mainThread; }

namespace detail {
bool RaiseOtherThread(); // always true
}
// True, with an exception, on a thread of the scripts' own: for what only the main thread may do. Hot.
inline bool RefuseOtherThreads() { return !IsMainThread() && detail::RaiseOtherThread(); }

// Ends what other threads have dropped since the last time. The host calls it in every frame, under the interpreter's
// lock.
void EndDroppedObjects();

} // namespace kivo::python
