#include "engine/python/GameModules.h"

#include "engine/common/log/LogPrint.h"
#include "engine/framework/Path.h"
#include "engine/game/IFileSystem.h"
#include "engine/python/Python.h"
#include "engine/script/Errors.h"
#include "engine/script/ScriptCall.h"

#include <cinttypes>
#include <marshal.h>

namespace kivo::python {

using common::g_interfaces;
using common::LogPrint;

static bool LoadRedirect() {
    const game::FilePtr file =
        g_interfaces.scriptFileSystem ? g_interfaces.scriptFileSystem->Open("redirect.kvs") : nullptr;
    if (!file) return false;
    const Ref code = Ref::Take(PyMarshal_ReadObjectFromString(const_cast<char *>(file->GetData()), file->GetSize()));
    char name[] = "redirect";
    if (code && Ref::Take(PyImport_ExecCodeModule(name, code.Get()))) return true;
    CheckScriptError();
    return false;
}

bool GameModules::SetSource(const std::string &scriptRoot) {
    const bool hasRedirect = LoadRedirect();
    const Ref path = Ref::Take(PyList_New(0));
    const auto append = [&](const std::string &folder) {
        PyList_Append(path.Get(), Ref::Take(PyString_FromString(folder.c_str())).Get());
    };
    append(scriptRoot);
    if (!hasRedirect)
        for (const char *folder : {"/lib", "/engine", "/engine/common"}) append(scriptRoot + folder);
    PyObject *old = PySys_GetObject(const_cast<char *>("path")); // change this list itself, because others may hold it
    if (old && PyList_Check(old)) PyList_SetSlice(old, 0, PyList_GET_SIZE(old), path.Get());
    return hasRedirect;
}

void GameModules::OnBuiltInModule(const std::string &scriptRoot, const std::string &name) {
    if (!builtInModules_.insert(name).second) return;
    const std::string script = scriptRoot + '/' + name;
    for (const std::string &file : {script + ".py", script + "/__init__.py"})
        if (sys::FileExists(file))
            common::LogWarning("%s needs another name: \"%s\" is a built-in module", file.c_str(), name.c_str());
}

bool GameModules::ImportInit() {
    PyObject *module;
    for (Py_ssize_t position = 0; PyDict_Next(PyImport_GetModuleDict(), &position, nullptr, &module);)
        if (PyModule_Check(module)) startupModules_[module] = Ref::Take(PyDict_Copy(PyModule_GetDict(module)));
    startupModules_.erase(PyImport_AddModule("__main__")); // console input defines names there
    {
        const ScriptCall call;
        init_ = Ref::Take(PyImport_ImportModule("init"));
    }
    if (init_) return true;
    common::LogError("Load init module failed!");
    CheckScriptError();
    return false;
}

static void PutBack(PyObject *module, PyObject *before) {
    PyObject *content = PyModule_GetDict(module);
    const Ref keys = Ref::Take(PyDict_Keys(content));
    for (Py_ssize_t i = 0; i < PyList_GET_SIZE(keys.Get()); ++i) {
        PyObject *name = PyList_GET_ITEM(keys.Get(), i);
        if (!PyDict_GetItem(before, name) && PyDict_DelItem(content, name) != 0) PyErr_Clear();
    }
    if (PyDict_Update(content, before) != 0) PyErr_Clear();
}

void GameModules::Clear() {
    init_ = {};
    // Clearing runs script code, which may change the table.
    std::vector<std::pair<std::string, Ref>> modules;
    PyObject *name, *module;
    for (Py_ssize_t position = 0; PyDict_Next(PyImport_GetModuleDict(), &position, &name, &module);)
        if (PyModule_Check(module) && PyString_Check(name))
            modules.emplace_back(PyString_AS_STRING(name), Ref::Share(module));
    for (const auto &[name, module] : modules) {
        if (startupModules_.contains(module.Get())) continue;
        if (name == "threading") continue; // threads that are still running need it to end
        LogPrint(-10, "Clear module \"%s\"", name.c_str());
        _PyModule_Clear(module.Get());
    }
    const auto startupModules = std::exchange(startupModules_, {});
    for (const auto &[name, module] : modules)
        if (const auto known = startupModules.find(module.Get()); known != startupModules.end())
            PutBack(module.Get(), known->second.Get());
}

void GameModules::ReportGarbage() {
    PyObject *garbage = nullptr;
    if (Python::Instance().GetModuleAttr("gc", "garbage", "O", &garbage) != 0) return;
    Ref list = Ref::Take(garbage);
    if (!PyList_Check(garbage) || PyList_GET_SIZE(garbage) == 0) return;
    LogPrint(30, "*** Python garbage: ***");
    for (Py_ssize_t i = 0; i < PyList_GET_SIZE(garbage); ++i) {
        Ref object = Ref::Share(PyList_GET_ITEM(garbage, i));
        Ref text = Ref::Take(PyObject_Repr(object.Get()));
        PyErr_Clear();
        LogPrint(30, "\t%08" PRIXPTR ": %s", reinterpret_cast<uintptr_t>(object.Get()),
                 text ? PyString_AsString(text.Get()) : "?");
    }
}

} // namespace kivo::python
