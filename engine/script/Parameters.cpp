#include "engine/script/Parameters.h"

#include <cctype>
#include <cstdarg>

namespace kivo::python {

namespace {

// Returns the argument as UTF-8 if it is a unicode object that the format reads as a string, otherwise null. A format
// has a letter for each argument, with marks in between. `texts` owns the result.
PyObject *EncodeText(PyObject *argument, const char *format, size_t index, Ref &texts) {
    if (!argument || !PyUnicode_Check(argument)) return nullptr;
    while (*format && (!std::isalpha(*format) || index-- > 0)) ++format;
    if (*format != 's' && *format != 'z') return nullptr;
    const Ref text = Checked(PyUnicode_AsUTF8String(argument));
    if (!texts) texts = Checked(PyList_New(0));
    Checked(PyList_Append(texts.Get(), text.Get()));
    return text.Get();
}

} // namespace

Ref detail::EncodeTexts(PyObject *tuple, const char *format, Ref &texts) {
    Ref encoded;
    for (Py_ssize_t i = 0; i < PyTuple_GET_SIZE(tuple); ++i) {
        PyObject *text = EncodeText(PyTuple_GET_ITEM(tuple, i), format, size_t(i), texts);
        if (!text) continue;
        if (!encoded) encoded = Checked(PyList_AsTuple(Checked(PySequence_List(tuple)).Get()));
        Py_DECREF(PyTuple_GET_ITEM(encoded.Get(), i));
        PyTuple_SET_ITEM(encoded.Get(), i, Ref::Share(text).Release());
    }
    return encoded ? encoded : Ref::Share(tuple);
}

Ref detail::EncodeTexts(PyObject *dictionary, const char *const *names, const char *format, Ref &texts) {
    Ref encoded;
    for (size_t i = 0; names[i]; ++i) {
        PyObject *text = EncodeText(PyDict_GetItemString(dictionary, names[i]), format, i, texts);
        if (!text) continue;
        if (!encoded) encoded = Checked(PyDict_Copy(dictionary));
        Checked(PyDict_SetItemString(encoded.Get(), names[i], text));
    }
    return encoded ? encoded : Ref::Share(dictionary);
}

void Arguments::Parse(const char *format, ...) {
    const Ref encoded = detail::EncodeTexts(tuple, format, texts);
    va_list outputs;
    va_start(outputs, format);
    int isParsed = PyArg_VaParse(encoded.Get(), const_cast<char *>(format), outputs);
    va_end(outputs);
    if (!isParsed) RaisePending();
}

bool Arguments::TryParse(const char *format, ...) {
    const Ref encoded = detail::EncodeTexts(tuple, format, texts);
    va_list outputs;
    va_start(outputs, format);
    int isParsed = PyArg_VaParse(encoded.Get(), const_cast<char *>(format), outputs);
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

Bytes Value<Bytes>::Read(PyObject *value, const char *error) {
    const char *data = nullptr;
    Py_ssize_t size = 0;
    if (PyArg_Parse(value, const_cast<char *>("s#"), &data, &size)) return {{data, size_t(size)}};
    if (error && PyErr_ExceptionMatches(PyExc_TypeError)) Raise(PyExc_TypeError, "%s", error);
    RaisePending();
}

Callable Value<Callable>::Read(PyObject *value, const char *error) {
    if (value == Py_None) return {nullptr};
    detail::RequireType(PyCallable_Check(value), error, "a callable is required!");
    return {value};
}

} // namespace kivo::python
