#include "engine/script/Value.h"

#include "engine/script/Conversions.h"

namespace kivo::python::detail {

static void Require(bool isRight, const char *error, const char *fallback) {
    if (!isRight) Raise(PyExc_TypeError, "%s", error ? error : fallback);
}

float ReadFloat(PyObject *value, const char *error) {
    Require(PyFloat_Check(value) || PyInt_Check(value), error, "a float or int is required!");
    return PyNumberToFloat(value);
}

int32_t ReadInt(PyObject *value, const char *error) {
    // The interpreter's ints have 64 bits.
    Require(PyInt_Check(value) && PyInt_AS_LONG(value) == int32_t(PyInt_AS_LONG(value)), error, "an int is required!");
    return int32_t(PyInt_AS_LONG(value));
}

uint32_t ReadUInt(PyObject *value, const char *error) {
    uint32_t result = 0;
    Require((PyInt_Check(value) || PyLong_Check(value)) && ToUInt(value, result, "") == 0, error,
            "an int is required!");
    return result;
}

bool ReadBool(PyObject *value, const char *error) {
    Require(PyBool_Check(value), error, "a bool is required!");
    return value == Py_True;
}

std::string_view ReadString(PyObject *value, const char *error) {
    Require(PyString_Check(value), error, "a string is required!");
    return {PyString_AS_STRING(value), size_t(PyString_GET_SIZE(value))};
}

} // namespace kivo::python::detail
