#pragma once

#include "engine/script/Interpreter.h"

namespace kivo::python {

// What the binding layer asks of the script host, which fills it in. Bindings work without either.
struct HostHooks {
    // A script has raised SystemExit.
    void (*exit)() = nullptr;
    // The thread on which script objects end. Without one, scripts have no other.
    PyThreadState *mainThread = nullptr;
    // A copy of the type that lasts as long as the process.
    PyTypeObject *(*keepType)(const PyTypeObject &type) = nullptr;
};
inline HostHooks g_hostHooks;

// Ends what other threads have dropped since the last time. The host calls it in every frame, under the interpreter's
// lock.
void EndDroppedObjects();

} // namespace kivo::python
