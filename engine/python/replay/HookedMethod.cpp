#include "engine/python/replay/HookedMethod.h"

#include "engine/common/log/LogPrint.h"
#include "engine/script/Errors.h"

#include <cstring>

namespace kivo::python {

static Ref MakeReplacement(PyObject *container, const char *module, PyMethodDef &def) {
    if (!PyType_Check(container))
        return Ref::Take(PyCFunction_NewEx(&def, nullptr, Ref::Take(PyString_FromString(module)).Get()));
    auto *type = reinterpret_cast<PyTypeObject *>(container);
    if (def.ml_flags & METH_CLASS) return Ref::Take(PyDescr_NewClassMethod(type, &def));
    if (!(def.ml_flags & METH_STATIC)) return Ref::Take(PyDescr_NewMethod(type, &def));
    const Ref function = Ref::Take(PyCFunction_New(&def, nullptr));
    return Ref::Take(function ? PyStaticMethod_New(function.Get()) : nullptr);
}

void HookModuleMethod(const char *module, const char *path, PyCFunction hook, PyHookedMethod &record) {
    auto fail = [&](const char *step) {
        PrintScriptError(LastError::Leave);
        common::LogError("Failed to %s method \"%s.%s\"!", step, module, path);
    };
    Ref container = Ref::Take(PyImport_ImportModule(module));
    if (!container) {
        PrintScriptError(LastError::Leave);
        return common::LogError("Failed to hook module \"%s\"!", module);
    }
    const char *name = path;
    for (const char *dot; container && (dot = std::strchr(name, '.')); name = dot + 1)
        container = Ref::Take(PyObject_GetAttrString(container.Get(), std::string(name, dot).c_str()));
    Ref replaced = Ref::Take(container ? PyObject_GetAttrString(container.Get(), name) : nullptr);
    if (!replaced) return fail("locate");

    record.def = {name, hook, PyCFunction_Check(replaced.Get()) ? PyCFunction_GET_FLAGS(replaced.Get()) : METH_VARARGS};
    const Ref replacement = MakeReplacement(container.Get(), module, record.def);
    if (!replacement) return fail("create new");
    if (PyObject_SetAttrString(container.Get(), name, replacement.Get()) != 0) return fail("hook");
    record.replaced = std::move(replaced);
}

PyObject *CallReplaced(PyObject *self, PyObject *arguments, const PyHookedMethod &record) {
    PyObject *replaced = record.replaced.Get();
    if (self) {
        const Ref bound = Ref::Take(PyMethod_New(replaced, self, reinterpret_cast<PyObject *>(Py_TYPE(self))));
        return bound ? PyObject_CallObject(bound.Get(), arguments) : nullptr;
    }
    if (PyCFunction_Check(replaced) && !(record.def.ml_flags & METH_KEYWORDS))
        return PyCFunction_GET_FUNCTION(replaced)(PyCFunction_GET_SELF(replaced), arguments);
    return PyObject_CallObject(replaced, arguments);
}

bool MatchArgCount(int count, PyObject *arguments) {
    return count == -1 || count == (arguments && PyTuple_Check(arguments) ? PyTuple_GET_SIZE(arguments) : 0);
}

} // namespace kivo::python
