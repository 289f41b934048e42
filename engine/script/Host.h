#pragma once

#include "engine/script/Interpreter.h"

#include <string>

namespace kivo::python {

// Functions and data that the script host provides for the binding layer. Bindings also work without them.
struct HostHooks {
    // Called when a script has raised SystemExit. `code` is the exit code for the process.
    void (*exit)(int code) = nullptr;
    // Called at the beginning and the end of a call from the engine into scripts, see ScriptCall.
    void (*beginCall)() = nullptr;
    void (*endCall)() = nullptr;
    // The thread that runs the game and destroys script objects. If null, scripts have no other threads.
    PyThreadState *mainThread = nullptr;
    // Whether threads that scripts have started are still running.
    bool (*hasThreads)() = nullptr;
    // Returns a copy of the type that exists as long as the process.
    PyTypeObject *(*keepType)(const PyTypeObject &type) = nullptr;
    // Called by CreateModule, which creates an engine module, or extends one that exists.
    void (*addModule)(const char *name) = nullptr;
    std::string scriptRoot; // the folder of the game's own scripts
};
inline HostHooks g_hostHooks;

// Whether the calling thread is the game's own, and not one that a script has started. Call under the interpreter's
// lock.
inline bool IsMainThread() { return !g_hostHooks.mainThread || _PyThreadState_Current == g_hostHooks.mainThread; }

namespace detail {
bool RaiseOtherThread(); // always true
}
// For functions that only the main thread may call: on other threads, sets an exception and returns true. Hot path.
inline bool RefuseOtherThreads() { return !IsMainThread() && detail::RaiseOtherThread(); }

// Destroys the objects that other threads have dropped since the last call. The host calls it in every frame, under the
// interpreter's lock.
void EndDroppedObjects();

} // namespace kivo::python
