#include "engine/script/Module.h"

#include "engine/script/Host.h"
#include "engine/script/KeptTable.h"

#include <cstring>

namespace kivo::python {

PyObject *CreateModule(const ModuleSpec &spec) {
    if (g_hostHooks.addModule) g_hostHooks.addModule(spec.name);
    PyMethodDef *functions = detail::KeepTable(spec.functions);
    PyObject *module = Py_InitModule4(spec.name, functions, ToGbk(spec.doc), nullptr, PYTHON_API_VERSION);
    return module && AddConstants(module, spec.constants) ? module : nullptr;
}

bool AddConstants(PyObject *module, std::span<const Constant> constants) {
    for (const Constant &constant : constants)
        if (PyModule_AddIntConstant(module, constant.name, constant.value) != 0) return false;
    return true;
}

bool AddFunctions(PyObject *module, std::span<const PyMethodDef> functions) {
    // If the module already exists, this only adds the functions.
    const char *name = PyModule_GetName(module);
    return name && Py_InitModule4(name, detail::KeepTable(functions), nullptr, nullptr, PYTHON_API_VERSION);
}

bool AddType(PyObject *module, PyTypeObject *type) {
    if (!type) {
        PyErr_Clear();
        return false;
    }
    const char *dot = std::strrchr(type->tp_name, '.');
    PyObject *object = Ref::Share(reinterpret_cast<PyObject *>(type)).Release(); // the module takes it over
    return PyModule_AddObject(module, dot ? dot + 1 : type->tp_name, object) == 0;
}

} // namespace kivo::python
