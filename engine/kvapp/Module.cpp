#include "engine/kvapp/Module.h"

#include "engine/common/log/LogPrint.h"
#include "engine/kvapp/KVAppPlugin.h"
#include "engine/python/CallbackModule.h"
#include "engine/script/Containers.h"
#include "engine/script/Errors.h"
#include "engine/script/Module.h"
#include "engine/script/PyCallback.h"

namespace kivo::app {

using namespace python;

namespace {

Ref s_callback;

void SetCallback(PyObject *callback) {
    if (callback != Py_None && !PyCallable_Check(callback)) Raise(PyExc_TypeError, "a callable or None is required");
    s_callback = Ref::Share(callback == Py_None ? nullptr : callback);
}

constexpr Constant kConstants[] = {{"LANDSCAPE", Orientation::LANDSCAPE}, {"PORTRAIT", Orientation::PORTRAIT}};

constexpr PyMethodDef kFunctions[] = {
    Function<[] { return int(GetAppPlugin()->CurrentOrientation()); }>(
        "current_orient", "current_orient()\n当前的Orient，返回值为kvapp.LANDSCAPE/kvapp.PORTRAIT \n"),
    Function<[](int wanted) { return GetAppPlugin()->RequestOrientation(Orientation(wanted)); }>(
        "request_orient", "request_orient(orient)\n设置当前的Orient，orient可取值为kvapp.LANDSCAPE/kvapp.PORTRAIT \n"
                          "返回是否设置成功True/False \n"),
    Function<SetCallback>("set_orient_changed_callback",
                          "set_orient_changed_callback(callback)\ncallback: callback(orient), 可为None\n"),
    Function<[] { return s_callback; }>("get_orient_changed_callback", "get_orient_changed_callback\n"),
};

void CreateScriptModule() {
    if (!CreateModule({.name = "kvapp", .doc = "kvapp module", .functions = kFunctions, .constants = kConstants}))
        CheckScriptError();
}

int ProcessAppEvents(int) {
    constexpr int orientationChanged = 0; // the only kind of event
    for (const Orientation turned : GetAppPlugin()->TakeAppEvents()) {
        common::LogPrint(0, "Process App Event %d", orientationChanged);
        PyCallback(s_callback.Get(), MakeTuple(int(turned)).Get()).Invoke();
    }
    return 0;
}

void DropCallback() { s_callback = {}; }

} // namespace

IModule *GetModule() {
    static CallbackModule<DropCallback> module;
    return &module;
}

PluginEntry *InitPlugin(game::PythonApiLookup) {
    CreateScriptModule();
    static PluginEntry entry{ProcessAppEvents};
    return &entry;
}

} // namespace kivo::app
