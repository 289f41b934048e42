#include "engine/script/Raise.h"

#include "engine/framework/Format.h"

#include <cstdarg>
#include <cstdio>
#include <exception>
#include <string>

namespace kivo::python {

void Raise(PyObject *type, const char *format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const std::string text = sys::FormatList(format, arguments);
    va_end(arguments);
    PyErr_SetString(type, text.c_str());
    throw ScriptException();
}

void RaisePending() { throw ScriptException(); }

void SetCaughtError() {
    try {
        throw;
    } catch (const ScriptException &) {
        if (!PyErr_Occurred()) PyErr_SetString(PyExc_SystemError, "failed without an exception");
    } catch (const std::bad_alloc &) {
        PyErr_NoMemory();
    } catch (const std::exception &failure) {
        PyErr_SetString(PyExc_RuntimeError, failure.what());
    }
}

} // namespace kivo::python
