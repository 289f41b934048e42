#include "engine/kvapp/Module.h"

#include "engine/common/log/LogPrint.h"
#include "engine/common/module/IInterfaceMgr.h"
#include "engine/common/module/ModuleBase.h"
#include "engine/framework/EncodingConverter.h"
#include "engine/kvapp/KVAppPlugin.h"
#include "engine/python/IPython.h"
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

void CreateScriptModule() {
    static PyMethodDef functions[] = {
        Function<[] { return int(GetAppPlugin()->CurrentOrientation()); }>(
            "current_orient", "current_orient()\n当前的Orient，返回值为kvapp.LANDSCAPE/kvapp.PORTRAIT \n"),
        Function<[](int wanted) { return GetAppPlugin()->RequestOrientation(Orientation(wanted)); }>(
            "request_orient",
            "request_orient(orient)\n设置当前的Orient，orient可取值为kvapp.LANDSCAPE/kvapp.PORTRAIT \n"
            "返回是否设置成功True/False \n"),
        Function<SetCallback>("set_orient_changed_callback",
                              "set_orient_changed_callback(callback)\ncallback: callback(orient), 可为None\n"),
        Function<[] { return s_callback; }>("get_orient_changed_callback", "get_orient_changed_callback\n"),
    };
    static std::string helpTexts[std::size(functions)];
    if (!helpTexts[0].empty()) return;
    for (size_t i = 0; i < std::size(functions); ++i)
        if (ConvertText(functions[i].ml_doc, foundation::Encoding::Utf8, foundation::Encoding::Gbk, helpTexts[i]))
            functions[i].ml_doc = helpTexts[i].c_str();
    if (!CreateModule({.name = "kvapp", .doc = "kvapp module", .functions = functions, .constants = kConstants}))
        CheckScriptError();
}

int ProcessAppEvents(int) {
    constexpr int orientationChanged = 0; // the one kind of event
    for (const Orientation turned : GetAppPlugin()->TakeAppEvents()) {
        common::LogPrint(0, "Process App Event %d", orientationChanged);
        PyCallback(s_callback.Get(), MakeTuple(int(turned)).Get()).Invoke();
    }
    return 0;
}

class Module final : public ModuleBase {
public:
    bool Start(IInterfaceMgr &directory) override {
        host_ = directory.Get<IPython>("IPython_1.15");
        return true;
    }
    void Prerelease() override {
        if (!host_) return;
        const ScopedGIL lock(*host_);
        s_callback = {};
    }

private:
    IPython *host_ = nullptr;
};

} // namespace

IModule *GetModule() {
    static Module module;
    return &module;
}

PluginEntry *InitPlugin(game::PythonApiLookup) {
    CreateScriptModule();
    static PluginEntry entry{ProcessAppEvents};
    return &entry;
}

} // namespace kivo::app
