/*
 * Puts a native function in front of a module's function and clears the error if a step fails,
 * which leaves the module as it was.
 */
#include "engine/script/WrapFunction.h"

#include "engine/script/Ref.h"

namespace kivo::python {

void WrapFunction(const char *module, PyMethodDef &function) {
    const Ref holder = Ref::Take(PyImport_ImportModule(module));
    const Ref original = Ref::Take(holder ? PyObject_GetAttrString(holder.Get(), function.ml_name) : nullptr);
    if (original && PyCFunction_Check(original.Get()))
        function.ml_doc = reinterpret_cast<PyCFunctionObject *>(original.Get())->m_ml->ml_doc;
    // The new function owns a reference to the original, which thus survives its replacement in
    // the module.
    const Ref wrapper = Ref::Take(original ? PyCFunction_New(&function, original.Get()) : nullptr);
    if (!wrapper || PyObject_SetAttrString(holder.Get(), function.ml_name, wrapper.Get()) != 0) PyErr_Clear();
}

} // namespace kivo::python
