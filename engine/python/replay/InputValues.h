#pragma once

#include "engine/common/ByteWriter.h"
#include "engine/loading/IRecordData.h"
#include "engine/script/Ref.h"

#include <array>
#include <string>

// The types of values that scripts read from outside, and their forms in a recording, in scripts and in the log.
namespace kivo::python {

// The fields of the C library's tm: second, minute, hour, day, month (from 0), year (from 1900), weekday (from Sunday),
// day of the year (from 0), summer time.
using BrokenDownTime = std::array<int32_t, 9>;

template <common::WireNumber Number>
bool WriteValue(common::IRecordSerializer &out, Number number) {
    uint8_t bytes[sizeof number];
    common::StoreNumber(bytes, number);
    return out.Write(bytes, sizeof bytes);
}
bool WriteValue(common::IRecordSerializer &out, bool value);
bool WriteValue(common::IRecordSerializer &out, const std::string &text); // preceded by its length
bool WriteValue(common::IRecordSerializer &out, const BrokenDownTime &time);

template <common::WireNumber Number>
bool ReadValue(common::IRecordUnserializer &in, Number &number) {
    uint8_t bytes[sizeof number];
    if (!in.Read(bytes, sizeof bytes)) return false;
    number = common::LoadNumber<Number>(bytes);
    return true;
}
bool ReadValue(common::IRecordUnserializer &in, bool &value);
bool ReadValue(common::IRecordUnserializer &in, std::string &text);
bool ReadValue(common::IRecordUnserializer &in, BrokenDownTime &time);
// Never allocates more memory than the record really contains.
bool ReadBytes(common::IRecordUnserializer &in, uint32_t count, std::string &bytes);

// False with an exception set if the object is of another type. An integer keeps its lowest 32 bits.
bool FromScript(PyObject *object, double &value);
bool FromScript(PyObject *object, int32_t &value);
bool FromScript(PyObject *object, bool &value);
bool FromScript(PyObject *object, std::string &text);
bool FromScript(PyObject *structTime, BrokenDownTime &time);

inline PyObject *ToScript(double value) { return PyFloat_FromDouble(value); }
inline PyObject *ToScript(int32_t value) { return PyInt_FromLong(value); }
inline PyObject *ToScript(bool value) { return PyBool_FromLong(value); }
PyObject *ToScript(const std::string &text);
PyObject *ToScript(const BrokenDownTime &time);

std::string ToText(double value);
inline std::string ToText(int32_t value) { return std::to_string(value); }
inline std::string ToText(const std::string &text) { return text.c_str(); }
std::string ToText(const BrokenDownTime &time);

} // namespace kivo::python
