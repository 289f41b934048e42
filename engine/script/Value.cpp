/*
 * Checks script objects strictly and turns them into the C++ values that the Value<T> readers
 * return. The type is tested first, because the interpreter's macros that fetch the contents test
 * nothing themselves. A mismatch goes to RequireType, and the code after it relies on the test
 * having held.
 */
#include "engine/script/Value.h"

namespace kivo::python {

ScriptText::ScriptText(PyObject *object) {
    if (object && PyString_Check(object)) string_ = Ref::Share(object);
    if (object && PyUnicode_Check(object)) string_ = Checked(PyUnicode_AsUTF8String(object));
}

namespace detail {

void RequireType(bool isRight, const char *error, const char *fallback) {
    if (!isRight) Raise(PyExc_TypeError, "%s", error ? error : fallback);
}

double ReadFloat(PyObject *value, const char *error) {
    if (PyFloat_Check(value)) return PyFloat_AS_DOUBLE(value);
    // A bool passes as well, since it derives from int: True gives 1.0. A long is refused.
    RequireType(PyInt_Check(value), error, "a float or int is required!");
    return double(PyInt_AS_LONG(value));
}

// Refuses an int that the cast would change: 2147483648 becomes -2147483648, so the comparison
// fails.
int32_t ReadInt(PyObject *value, const char *error) {
    // The interpreter's ints have 64 bits.
    RequireType(PyInt_Check(value) && PyInt_AS_LONG(value) == int32_t(PyInt_AS_LONG(value)), error,
                "an int is required!");
    return int32_t(PyInt_AS_LONG(value));
}

uint32_t ReadUInt(PyObject *value, const char *error) {
    uint32_t result = 0;
    RequireType((PyInt_Check(value) || PyLong_Check(value)) && ToUInt(value, result, "") == 0, error,
                "an int is required!");
    return result;
}

// Signed and unsigned types share this, so there is no range check: -1 becomes 2^64 - 1, and the
// cast in Value<T>::Read makes it -1 again. A long keeps its low 64 bits.
uint64_t ReadBits(PyObject *value, const char *error) {
    if (PyInt_Check(value)) return uint64_t(PyInt_AS_LONG(value));
    RequireType(PyLong_Check(value), error, "an int is required!");
    return PyLong_AsUnsignedLongLongMask(value);
}

bool ReadBool(PyObject *value, const char *error) {
    RequireType(PyBool_Check(value), error, "a bool is required!");
    return value == Py_True;
}

ScriptText ReadText(PyObject *value, const char *error) {
    ScriptText text(value);
    RequireType(text, error, "a string is required!");
    return text;
}

std::u16string ReadWideString(PyObject *value, const char *error) {
    RequireType(PyUnicode_Check(value) || PyString_Check(value), error, "a unicode string is required!");
    const Ref text = ToUnicode(value);
    if (!text) RaisePending();
    // The view points into the buffer of `text`, which must therefore outlive the conversion.
    return ToUtf16({PyUnicode_AS_UNICODE(text.Get()), size_t(PyUnicode_GET_SIZE(text.Get()))});
}

} // namespace detail

} // namespace kivo::python
