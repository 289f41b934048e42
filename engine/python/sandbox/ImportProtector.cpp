/*
 * Blocks the import of protected modules with an importer at the head of `sys.meta_path`. The
 * first protector installs it for good; each protector keeps its name in a shared set while it
 * exists. Outside privileged mode, the importer claims a name from this set, which keeps the later
 * importers from finding the module.
 */
#include "engine/python/sandbox/ImportProtector.h"

#include "engine/script/Module.h"

#include <set>

namespace kivo::python {

namespace {

// The transparent comparison lets IsRefused look up a string_view without building a string.
std::set<std::string, std::less<>> s_protectedNames;

bool IsRefused(std::string_view name) { return !g_sandboxSwitches.isPrivileged && s_protectedNames.contains(name); }

// An importer that claims the protected names, but does not load them.
struct SandboxImporter : AnyThread {};

Ref FindModule(PyObject *self, const char *name, std::optional<PyObject *> path) {
    if (path && *path != Py_None && !PyList_Check(*path) && !PyString_Check(*path) && !PyUnicode_Check(*path))
        Raise(PyExc_TypeError, "argument 2 must be string, list or None, not %s", Py_TYPE(*path)->tp_name);
    // Returning the importer claims the module, while None passes the search on. The path is
    // checked, but does not affect the answer.
    return Ref::Share(IsRefused(name) ? self : Py_None);
}

// Raises an error for a module of a package. If this returned None, the interpreter would store that in the package,
// where it would stay after the protection has ended.
void LoadModule(PyObject *, Arguments arguments) {
    const ScriptText first(arguments.Count() ? arguments[0] : nullptr);
    const std::string_view name = first;
    // For "pkg.mod", the error names "mod". The mode is tested again, so the one at the time of
    // loading counts.
    if (const size_t dot = name.rfind('.'); dot != name.npos && IsRefused(name))
        Raise(PyExc_ImportError, "No module named %s", name.data() + dot + 1);
}

constexpr Methods<SandboxImporter> kMethods = {
    Method<FindModule>("find_module", "find_module(fullname, path = None) -> importer or None"),
    Method<LoadModule>("load_module", "load_module(...) -> None"),
};

bool InstallImporter() {
    PyTypeObject *type =
        RegisterType<SandboxImporter>({.name = "sandbox.SandboxImporter",
                                       .doc = "Sanbox importer object",
                                       .methods = kMethods,
                                       .init = initproc([](PyObject *, PyObject *, PyObject *) { return 0; }),
                                       .text = "sandbox.importer",
                                       .isSubclassable = false});
    const Ref importer = Ref::Take(type ? PyObject_CallObject(reinterpret_cast<PyObject *>(type), nullptr) : nullptr);
    // Python 2 takes a non-const pointer here, so a literal would not do.
    char name[] = "meta_path";
    PyObject *importers = PySys_GetObject(name);
    // Position 0 puts it before importers that could load the module themselves. The list keeps
    // its own reference.
    return importer && importers && PyList_Insert(importers, 0, importer.Get()) == 0;
}

} // namespace

// There is no owner, only a name, so the module need not be loaded yet.
ImportProtector::ImportProtector(std::string moduleName) : BaseRecord(nullptr, std::move(moduleName)) {
    [[maybe_unused]] static const bool isInstalled = InstallImporter();
    s_protectedNames.insert(name_);
}

ImportProtector::~ImportProtector() { s_protectedNames.erase(name_); }

} // namespace kivo::python
