#include "engine/scriptmodules/ScriptProfiler.h"

#include "engine/script/Errors.h"
#include "engine/script/Ref.h"

namespace kivo::python {

static Ref profiler;
static bool isRunning = false;

static Ref Call(PyObject *object, const char *method, const char *format = nullptr, const char *argument = nullptr) {
    Ref result =
        Ref::Take(PyObject_CallMethod(object, const_cast<char *>(method), const_cast<char *>(format), argument));
    CheckScriptError();
    return result;
}

void CreateScriptProfiler(const char *fileName) {
    if (profiler) return;
    Ref module = Ref::Take(PyImport_ImportModule("_hotshot"));
    if (module) profiler = Call(module.Get(), "profiler", "s", fileName);
    CheckScriptError();
}

void StartScriptProfiler() {
    if (!profiler || isRunning) return;
    isRunning = true;
    Call(profiler.Get(), "start");
}

void StopScriptProfiler() {
    if (!isRunning) return;
    isRunning = false;
    Call(profiler.Get(), "stop");
}

void ReleaseScriptProfiler() { profiler = {}; }

} // namespace kivo::python
