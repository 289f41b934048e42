/*
 * Converts the values that scripts read from outside between record bytes, C++ values, script
 * objects and log text. The overloads are chosen by type, so that a template such as ScriptInput
 * can use the same names for all of them. Text and times are stored through the overloads for
 * numbers, and a reader must take the parts in the order in which the writer put them. A failed
 * read can leave its output partly filled.
 */
#include "engine/python/replay/InputValues.h"

#include "engine/framework/Format.h"

#include <algorithm>
#include <ctime>

namespace kivo::python {

using common::IRecordSerializer;
using common::IRecordUnserializer;

namespace {

// For each item of a script's struct_time: the index of its field in BrokenDownTime, and the number to add to that.
struct TimeItem {
    size_t field;
    int offset;
};
// Item 0 is the year from field 5, so a stored 126 becomes 2026; item 1 is the month from field 4,
// so 0 becomes 1.
constexpr TimeItem kTimeItems[] = {{5, 1900}, {4, 1}, {3, 0}, {2, 0}, {1, 0}, {0, 0}, {6, 0}, {7, 1}, {8, 0}};
constexpr size_t kWeekday = 6; // index in both; scripts count from Monday

} // namespace

// The cast selects the template for numbers; without it, this function would call itself.
bool WriteValue(IRecordSerializer &out, bool value) { return WriteValue(out, uint8_t(value)); }

bool WriteValue(IRecordSerializer &out, const std::string &text) {
    return WriteValue(out, uint32_t(text.size())) && out.Write(text.data(), text.size());
}

bool WriteValue(IRecordSerializer &out, const BrokenDownTime &time) {
    return std::ranges::all_of(time, [&](int32_t field) { return WriteValue(out, field); });
}

bool ReadValue(IRecordUnserializer &in, bool &value) {
    uint8_t byte = 0;
    const bool isRead = ReadValue(in, byte);
    value = byte != 0;
    return isRead;
}

bool ReadValue(IRecordUnserializer &in, std::string &text) {
    uint32_t length;
    return ReadValue(in, length) && ReadBytes(in, length, text);
}

bool ReadValue(IRecordUnserializer &in, BrokenDownTime &time) {
    return std::ranges::all_of(time, [&](int32_t &field) { return ReadValue(in, field); });
}

bool ReadBytes(IRecordUnserializer &in, uint32_t count, std::string &bytes) {
    constexpr size_t step = 64 << 10;
    bytes.clear();
    // A length that is too large fails at the first step that the record cannot fill, before the
    // rest is allocated. A count of 150000 is read as 65536, 65536 and 18928 bytes; 0 reads
    // nothing and succeeds.
    for (size_t done = 0; done < count; done = bytes.size()) {
        bytes.resize(std::min<size_t>(count, done + step));
        if (!in.Read(&bytes[done], bytes.size() - done)) return false;
    }
    return true;
}

bool FromScript(PyObject *object, double &value) {
    value = PyFloat_AsDouble(object);
    return value != -1 || !PyErr_Occurred();
}

bool FromScript(PyObject *object, int32_t &value) {
    // The mask drops the higher bits without an overflow error: 4294967295 becomes -1, which is
    // still accepted because no exception is set.
    value = int32_t(PyInt_AsUnsignedLongMask(object));
    return value != -1 || !PyErr_Occurred();
}

bool FromScript(PyObject *object, bool &value) {
    value = object == Py_True;
    return true;
}

bool FromScript(PyObject *object, std::string &text) {
    char *bytes;
    Py_ssize_t length;
    if (PyString_AsStringAndSize(object, &bytes, &length) != 0) return false;
    text.assign(bytes, size_t(length));
    return true;
}

bool FromScript(PyObject *structTime, BrokenDownTime &time) {
    for (size_t i = 0; i < time.size(); ++i) {
        const Ref item = Ref::Take(PySequence_GetItem(structTime, Py_ssize_t(i)));
        int32_t &field = time[kTimeItems[i].field];
        if (!item || !FromScript(item.Get(), field)) return false;
        field -= kTimeItems[i].offset;
    }
    // Monday is 0 in scripts and 1 here, so Sunday goes from 6 to 0.
    time[kWeekday] = (time[kWeekday] + 1) % 7;
    return true;
}

PyObject *ToScript(const std::string &text) { return PyString_FromStringAndSize(text.data(), Py_ssize_t(text.size())); }

PyObject *ToScript(const BrokenDownTime &time) {
    long items[std::size(kTimeItems)];
    for (size_t i = 0; i < time.size(); ++i) items[i] = long(time[kTimeItems[i].field]) + kTimeItems[i].offset;
    // Adding 6 instead of subtracting 1 turns Sunday's 0 into 6, not -1.
    items[kWeekday] = (items[kWeekday] + 6) % 7;
    // The outer parentheses are the argument list, the inner ones the single sequence that
    // struct_time takes.
    char type[] = "struct_time", format[] = "((lllllllll))";
    const Ref module = Ref::Take(PyImport_ImportModule("time"));
    return module ? PyObject_CallMethod(module.Get(), type, format, items[0], items[1], items[2], items[3], items[4],
                                        items[5], items[6], items[7], items[8])
                  : nullptr;
}

std::string ToText(double value) { return sys::Format("%.2f", value); }

// The format of asctime, which cannot be used because it does not check the fields.
std::string ToText(const BrokenDownTime &time) {
    const std::tm fields{time[0], time[1], time[2], time[3], time[4], time[5], time[6], time[7], time[8]};
    char text[128];
    return {text, std::strftime(text, sizeof text, "%a %b %e %H:%M:%S %Y\n", &fields)};
}

} // namespace kivo::python
