#pragma once

#include "engine/script/Ref.h"

// How a bound function fails: it raises the script's exception and is left at once.
//
//     if (length < 0) Raise(PyExc_ValueError, "Invalid length");
//
// Inside it is a C++ exception, which ends in the binding around the function. Only code that a binding calls may
// raise.
namespace kivo::python {

// Thrown with the interpreter's error already set.
struct ScriptException {};

[[noreturn, gnu::format(printf, 2, 3)]] void Raise(PyObject *type, const char *format, ...);
// For a failure of the interpreter's own functions, which set the error themselves.
[[noreturn]] void RaisePending();

// Takes over what one of the interpreter's functions returned; null is its failure.
inline Ref Checked(PyObject *result) {
    if (!result) RaisePending();
    return Ref::Take(result);
}
inline void Checked(int result) {
    if (result < 0) RaisePending();
}

// In a catch block: sets the interpreter's error for whatever was thrown.
void SetCaughtError();

} // namespace kivo::python
