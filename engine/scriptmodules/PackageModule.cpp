#include "engine/scriptmodules/PackageModule.h"

#include "engine/game/IFileSystem.h"
#include "engine/game/IFileSystemMgr.h"
#include "engine/game/IResFileSystem.h"
#include "engine/script/Module.h"
#include "engine/script/Services.h"
#include "engine/scriptmodules/PackageTypes.h"

#include <eval.h>

namespace kivo::python {

namespace {

using common::g_interfaces;

game::IFileSystem &Scripts() { return Require(g_interfaces.scriptFileSystem); }
game::IResFileSystem &Resources() { return Require(g_interfaces.resFileSystem); }

// Importers expect a NameError if there is no such file.
template <class Files, class... Path>
PyObject *ReadAll(Files &files, const char *error, Path... path) {
    game::FilePtr file;
    Py_BEGIN_ALLOW_THREADS; // reading may take long
    file = files.Open(path...);
    Py_END_ALLOW_THREADS;
    if (!file) Raise(PyExc_NameError, "%s", error);
    return PyString_FromStringAndSize(file->GetData(), Py_ssize_t(file->GetSize()));
}

// The second parameter is ignored, but scripts pass it.
bool FindFile(const char *path, const char *) { return Scripts().Exists(path); }
PyObject *GetFile(const char *path, const char *) { return ReadAll(Scripts(), "get file failed", path); }
bool FindResFile(const char *path, const char *) { return Resources().Exists(path); }
PyObject *GetResFile(const char *path, const char *) { return ReadAll(Resources(), "get res file failed", path); }
PyObject *GetFileEx(const char *fileSystem, const char *path) {
    return ReadAll(Require(g_interfaces.fileSystemMgr), "get file ex failed", fileSystem, path);
}
bool FindFileEx(const char *fileSystem, const char *path) {
    return Require(g_interfaces.fileSystemMgr).Exists(fileSystem, path);
}

bool RemoveCache(const char *name, OptText<""> folder) { return Scripts().RemoveCachedFile(name, folder.value); }
bool RemoveResCache(const char *name, OptText<""> folder) { return Resources().RemoveResCache(name, folder.value); }

// Runs the code of a module. With a path, the module is a package.
void Execute(PyObject *module, PyObject *code, PyObject *path) {
    PyObject *names = PyModule_GetDict(module);
    if (!PyDict_GetItemString(names, "__builtins__"))
        Checked(PyDict_SetItemString(names, "__builtins__", PyEval_GetBuiltins()));
    if (path && path != Py_None) Checked(PyDict_SetItemString(names, "__path__", path));
    auto *object = reinterpret_cast<PyCodeObject *>(code);
    Checked(PyDict_SetItemString(names, "__file__", object->co_filename));
    Checked(PyEval_EvalCode(object, names, names));
}

Ref NewModule(const char *name, PyObject *code, Opt<PyObject *> path) {
    if (!PyCode_Check(code)) Raise(PyExc_TypeError, "a code object is required!");
    if (PyCode_GetNumFree(reinterpret_cast<PyCodeObject *>(code)) != 0)
        Raise(PyExc_TypeError, "code object passed to new_module may not contain free variables");
    PyObject *modules = PyImport_GetModuleDict();
    Ref module = Ref::Share(PyImport_AddModule(name));
    if (!module) RaisePending();
    try {
        Execute(module.Get(), code, path);
    } catch (const ScriptException &) {
        // Remove the incomplete module.
        PyObject *type, *value, *traceback;
        PyErr_Fetch(&type, &value, &traceback);
        if (PyDict_GetItemString(modules, name)) PyDict_DelItemString(modules, name);
        PyErr_Restore(type, value, traceback);
        throw;
    }
    // The code may have replaced the module in sys.modules.
    PyObject *loaded = PyDict_GetItemString(modules, name);
    if (!loaded) Raise(PyExc_ImportError, "Loaded module %.200s not found in sys.modules", name);
    return Ref::Share(loaded);
}

constexpr PyMethodDef kFunctions[] = {
    Function<FindFile, AnyThread>("find_file",
                                  "find_file(path, '') -> bool\n"
                                  "Returns whether a script file exists, for example \"levels/forest.py\"."),
    Function<GetFile, AnyThread>("get_file",
                                 "get_file(path, '') -> str\n"
                                 "Returns the contents of a script file. Raises NameError if it does not exist."),
    Function<FindResFile, AnyThread>("find_res_file",
                                     "find_res_file(path, '') -> bool\n"
                                     "Returns whether a file of the game exists, in a folder or an archive."),
    Function<GetResFile, AnyThread>(
        "get_res_file", "get_res_file(path, '') -> str\n"
                        "Returns the contents of a file of the game. Raises NameError if it does not exist. The second "
                        "argument is required, but has no effect."),
    Function<NewModule, AnyThread>("new_module",
                                   "new_module(name, code, path = None) -> module\n"
                                   "Runs the code from compile() as a module, and adds it to sys.modules. With a path, "
                                   "which is a list of folders, the module is a package."),
    Function<RemoveCache, AnyThread>("remove_cache", "remove_cache(name, folder = '') -> bool\n"
                                                     "Has no effect and returns False: script files are not cached."),
    Function<RemoveResCache, AnyThread>(
        "remove_res_cache",
        "remove_res_cache(name, folder = '') -> bool\n"
        "Removes a file of the game from the cache of game3d.set_resource_cache. Returns False if it was not there."),
    Function<GetFileEx, AnyThread>("get_file_ex", "get_file_ex(file_system, path) -> str\n"
                                                  "Returns the contents of a file in a file system of kivo.xml, for "
                                                  "example \"res\". Raises NameError if it does not exist."),
    Function<FindFileEx, AnyThread>("find_file_ex", "find_file_ex(file_system, path) -> bool\n"
                                                    "Returns whether a file exists in a file system of kivo.xml."),
};

} // namespace

void CreateCFileModule() { CreateModule({.name = "C_file", .functions = kFunctions}); }

void CreatePackageModule() {
    AddPackageTypes(CreateModule({.name = "package", .doc = "Module package.", .functions = kFunctions}));
}

} // namespace kivo::python
