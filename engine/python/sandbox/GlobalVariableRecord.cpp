/*
 * Gives scripts a function in `sys` that writes one module variable, and decides at each call, by
 * role and mode, whether the write is allowed.
 */
#include "engine/python/sandbox/GlobalVariableRecord.h"

#include "engine/common/log/LogPrint.h"

namespace kivo::python {

using common::LogWarning;

bool GlobalVariableRecord::Hook() {
    // A hook that is already under this key stays, and the step still succeeds. The key has the
    // variable's name but not its module.
    if (PySys_GetObject(key_.data())) {
        LogWarning("Global variable '%s' already hooked!", name_.c_str());
        return true;
    }
    const Ref hook = MakeHook(key_);
    return hook && PySys_SetObject(key_.data(), hook.Get()) == 0;
}

bool GlobalVariableRecord::Unhook() {
    // A null value deletes the entry; if there is none, that is no error.
    PySys_SetObject(key_.data(), nullptr);
    return true;
}

int GlobalVariableRecord::Store(PyObject *value) const {
    PyObject *globals = PyModule_GetDict(owner_.Get());
    return globals ? PyDict_SetItemString(globals, name_.c_str(), value) : -1;
}

Ref GlobalVariableRecord::Call(PyObject *arguments, PyObject *) {
    if (PyTuple_GET_SIZE(arguments) != 1) {
        LogWarning("Global variable '%s' parse args failed!", name_.c_str());
    } else if (role_ == RecordRole::Protector && !g_sandboxSwitches.isPrivileged) {
        LogWarning("Users are not supposed to invoke this variable '%s'!", name_.c_str());
    } else if (role_ == RecordRole::Setter && isReadOnly_) {
        LogWarning("Global variable '%s' is read-only!", name_.c_str());
    } else {
        // A write that was tried returns 0 or -1, whereas a refused one returns None, so the
        // caller can tell them apart.
        const int result = Store(PyTuple_GET_ITEM(arguments, 0));
        PyErr_Clear(); // the caller gets the result instead
        return Ref::Take(PyInt_FromLong(result));
    }
    return None();
}

} // namespace kivo::python
