#include "engine/script/Parameters.h"

#include <cstdarg>

namespace kivo::python {

void Arguments::Parse(const char *format, ...) const {
    va_list outputs;
    va_start(outputs, format);
    int isParsed = PyArg_VaParse(tuple, const_cast<char *>(format), outputs);
    va_end(outputs);
    if (!isParsed) RaisePending();
}

bool Arguments::TryParse(const char *format, ...) const {
    va_list outputs;
    va_start(outputs, format);
    int isParsed = PyArg_VaParse(tuple, const_cast<char *>(format), outputs);
    va_end(outputs);
    if (!isParsed) PyErr_Clear();
    return isParsed;
}

void detail::ReplaceTypeError(PyObject *exception, const char *text) {
    if (PyErr_ExceptionMatches(PyExc_TypeError)) Raise(exception, "%s", text);
    throw;
}

bool detail::ReadLooseBool(PyObject *value) {
    const int truth = PyObject_IsTrue(value);
    Checked(truth);
    return truth;
}

double detail::ReadLooseFloat(PyObject *value) {
    const double number = PyFloat_AsDouble(value);
    if (number == -1 && PyErr_Occurred()) RaisePending();
    return number;
}

long detail::ReadLooseInt(PyObject *value) {
    const long number = PyInt_AsLong(value);
    if (number == -1 && PyErr_Occurred()) RaisePending();
    return number;
}

Callable Value<Callable>::Read(PyObject *value, const char *error) {
    if (value == Py_None) return {nullptr};
    detail::RequireType(PyCallable_Check(value), error, "a callable is required!");
    return {value};
}

} // namespace kivo::python
