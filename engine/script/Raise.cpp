#include "engine/script/Raise.h"

#include <cstdarg>
#include <cstdio>
#include <exception>
#include <string>

namespace kivo::python {

void Raise(PyObject *type, const char *format, ...) {
    va_list arguments, again;
    va_start(arguments, format);
    va_copy(again, arguments);
    std::string text(size_t(std::vsnprintf(nullptr, 0, format, arguments)), '\0');
    std::vsnprintf(text.data(), text.size() + 1, format, again);
    va_end(again);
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
