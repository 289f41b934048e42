#pragma once

#include "engine/script/Ref.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>

// Converts single engine values to script values and back. Bindings rarely need to call these functions, because the
// signatures of bound functions select the conversion (engine/script/Bind.h).
namespace kivo::python {

// Each returns a new reference, or null with the interpreter's error set if memory runs out.
PyObject *FromInt(int32_t value);
PyObject *FromUInt(uint32_t value);  // a long above 2147483647
PyObject *FromLong(int32_t value);   // always a long
PyObject *FromULong(uint32_t value); // always a long
PyObject *FromFloat(float value);
PyObject *FromDouble(double value);
PyObject *FromBool(bool value);
PyObject *FromCString(const char *text); // `text` must not be null
PyObject *FromString(std::string_view text);
PyObject *FromWString(std::u16string_view text);
PyObject *FromObject(PyObject *object); // None for null

// Each returns 0, or -1 with a TypeError that begins with `label` ("() argument 1"); then `out` is unchanged. Integers
// must fit int32_t or uint32_t: ToInt wraps those from 2^31 on, and ToUInt wraps negative ones. ToFloat and ToDouble
// refuse a negative long.
int ToInt(PyObject *value, int32_t &out, const char *label);
int ToUInt(PyObject *value, uint32_t &out, const char *label);
int ToFloat(PyObject *value, float &out, const char *label);
int ToDouble(PyObject *value, double &out, const char *label);
int ToBool(PyObject *value, bool &out, const char *label);          // an int or a bool
int ToString(PyObject *value, std::string &out, const char *label); // what str() gives; unicode becomes UTF-8
int ToCString(PyObject *value, std::unique_ptr<char[]> &out, const char *label);
int ToWString(PyObject *value, std::u16string &out, const char *label); // at most 255 characters, up to the first zero
int ToObject(PyObject *value, Ref &out);                                // None becomes an empty Ref; never fails

// Converts like unicode(), but reads strings as UTF-8. Null with an error set if that fails.
Ref ToUnicode(PyObject *value);

// Converts the characters of a unicode object, which have 32 bits in this build of the interpreter.
std::u16string ToUtf16(std::span<const Py_UNICODE> characters);

// Converts a float or an int. Anything else, even a long, gives 0 and sets a TypeError.
float PyNumberToFloat(PyObject *value);

// Sets the TypeError for a wrong number of arguments: at least minCount, at most one for each C++ type name. Always
// returns null.
PyObject *ReportArgumentError(const char *name, int minCount, std::span<const char *const> typeNames);

} // namespace kivo::python
