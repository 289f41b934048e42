#pragma once

#include "engine/script/Ref.h"

// Bound functions report errors with Raise. It sets the script's exception and leaves the function immediately.
//
//     if (length < 0) Raise(PyExc_ValueError, "Invalid length");
//
// Raise throws a C++ exception, which the binding around the function catches. So only code that is called by a binding
// may use it.
namespace kivo::python {

// Thrown with the interpreter's error already set.
struct ScriptException {};

[[noreturn, gnu::format(printf, 2, 3)]] void Raise(PyObject *type, const char *format, ...);
// For a failure of the interpreter's own functions, which set the error themselves.
[[noreturn]] void RaisePending();

// Takes ownership of the result of one of the interpreter's functions. Raises if it is null, which means that the
// function has failed.
inline Ref Checked(PyObject *result) {
    if (!result) RaisePending();
    return Ref::Take(result);
}
inline void Checked(int result) {
    if (result < 0) RaisePending();
}

// Call in a catch block: sets the interpreter's error for the exception that was thrown.
void SetCaughtError();

} // namespace kivo::python
