#pragma once

#include "engine/script/Ref.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>

// Engine values to script values and back, one by one. Bindings get most of this from their functions' signatures
// (engine/script/Bind.h).
namespace kivo::python {

// Each makes a new reference; null, with the interpreter's error set, when memory runs out.
PyObject *FromInt(int32_t value);
PyObject *FromUInt(uint32_t value);  // a long above 2147483647
PyObject *FromLong(int32_t value);   // a long also for small values
PyObject *FromULong(uint32_t value); // the same
PyObject *FromFloat(float value);
PyObject *FromDouble(double value);
PyObject *FromBool(bool value);
PyObject *FromCString(const char *text); // not null
PyObject *FromString(std::string_view text);
PyObject *FromWString(std::u16string_view text);
PyObject *FromObject(PyObject *object); // None for null

// Each answers 0, or -1 with a TypeError that begins with `label` ("() argument 1") and leaves `out` as it was.
// Numbers are those of 32 bits: a long (or an int that only fits 64 bits) between 2^31 and 2^32 wraps in ToInt, a
// negative long wraps in ToUInt and is refused by ToFloat and ToDouble.
int ToInt(PyObject *value, int32_t &out, const char *label);
int ToUInt(PyObject *value, uint32_t &out, const char *label);
int ToFloat(PyObject *value, float &out, const char *label);
int ToDouble(PyObject *value, double &out, const char *label);
int ToBool(PyObject *value, bool &out, const char *label);          // an int or a bool
int ToString(PyObject *value, std::string &out, const char *label); // what str() gives; unicode becomes UTF-8
int ToCString(PyObject *value, std::unique_ptr<char[]> &out, const char *label);
int ToWString(PyObject *value, std::u16string &out, const char *label); // at most 255 characters, up to the first zero
int ToObject(PyObject *value, Ref &out);                                // None gives nothing; never fails

// As unicode() has it, but a string is UTF-8. Null, with an error, when that fails.
Ref ToUnicode(PyObject *value);

// The characters of a unicode object, which have 32 bits here.
std::u16string ToUtf16(std::span<const Py_UNICODE> characters);

// A float or an int, but no long: 0 with a TypeError.
float PyNumberToFloat(PyObject *value);

// The TypeError for a wrong number of arguments: at least minCount, at most one for each C++ type name. Always null.
PyObject *ReportArgumentError(const char *name, int minCount, std::span<const char *const> typeNames);

} // namespace kivo::python
