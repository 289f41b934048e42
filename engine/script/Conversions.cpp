#include "engine/script/Conversions.h"

#include "engine/script/Integers.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>

namespace kivo::python {

namespace {

constexpr int64_t kMinInt = std::numeric_limits<int32_t>::min();
constexpr int64_t kMaxInt = std::numeric_limits<int32_t>::max();
constexpr int64_t kMaxUInt = std::numeric_limits<uint32_t>::max();

constexpr size_t kMaxWideText = 255; // characters

int Refuse(const char *label, const char *reason) {
    PyErr_SetString(PyExc_TypeError, (std::string(label) + reason).c_str());
    return -1;
}

// Reads a number that fits int32_t or uint32_t. Floats are clamped to that range, and lose their fraction.
bool GetWord(PyObject *value, int64_t &out) {
    if (PyFloat_Check(value)) {
        double number = PyFloat_AS_DOUBLE(value);
        out = std::isnan(number) ? 0 : int64_t(std::clamp(number, double(kMinInt), double(kMaxUInt)));
        return true;
    }
    return TakeInteger(value, out) && out >= kMinInt && out <= kMaxUInt;
}

constexpr bool IsHighSurrogate(char32_t c) { return c >= 0xD800 && c < 0xDC00; }
constexpr bool IsLowSurrogate(char32_t c) { return c >= 0xDC00 && c < 0xE000; }

// The name of a C++ type in messages, without smart pointers and asterisks.
std::string_view CleanTypeName(std::string_view name) {
    constexpr std::string_view smartPointer = "SmartPointer<";
    if (name.size() > smartPointer.size() && name.starts_with(smartPointer)) {
        name.remove_prefix(smartPointer.size());
        name.remove_suffix(1);
        return name;
    }
    if (name.size() > 3 && name.ends_with("Ptr")) return name.substr(0, name.size() - 3);
    return name.substr(0, name.find_last_not_of('*') + 1);
}

} // namespace

PyObject *FromInt(int32_t value) { return PyInt_FromLong(value); }
PyObject *FromUInt(uint32_t value) { return value <= kMaxInt ? PyInt_FromLong(value) : PyLong_FromUnsignedLong(value); }
PyObject *FromLong(int32_t value) { return PyLong_FromLong(value); }
PyObject *FromULong(uint32_t value) { return PyLong_FromUnsignedLong(value); }
PyObject *FromFloat(float value) { return PyFloat_FromDouble(value); }
PyObject *FromDouble(double value) { return PyFloat_FromDouble(value); }
PyObject *FromBool(bool value) { return PyBool_FromLong(value); }
PyObject *FromCString(const char *text) { return PyString_FromString(text); }
PyObject *FromString(std::string_view text) { return PyString_FromStringAndSize(text.data(), Py_ssize_t(text.size())); }

PyObject *FromWString(std::u16string_view text) {
    std::basic_string<Py_UNICODE> characters; // 32 bits each, so a surrogate pair becomes one
    characters.reserve(text.size());
    for (size_t i = 0; i < text.size(); ++i) {
        char32_t c = text[i];
        if (IsHighSurrogate(c) && i + 1 < text.size() && IsLowSurrogate(text[i + 1]))
            c = 0x10000 + ((c - 0xD800) << 10) + (text[++i] - 0xDC00);
        characters.push_back(Py_UNICODE(c));
    }
    return PyUnicode_FromUnicode(characters.data(), Py_ssize_t(characters.size()));
}

PyObject *FromObject(PyObject *object) { return Ref::Share(object ? object : Py_None).Release(); }

int ToInt(PyObject *value, int32_t &out, const char *label) {
    int64_t word;
    if (!GetWord(value, word)) return Refuse(label, " must be set to an int");
    out = int32_t(word);
    return 0;
}

int ToUInt(PyObject *value, uint32_t &out, const char *label) {
    int64_t word;
    if (!GetWord(value, word)) return Refuse(label, " must be set to an uint");
    out = uint32_t(word);
    return 0;
}

int ToDouble(PyObject *value, double &out, const char *label) {
    if (PyFloat_Check(value)) {
        out = PyFloat_AS_DOUBLE(value);
        return 0;
    }
    int64_t integer;
    int64_t least = PyInt_Check(value) ? kMinInt : 0;
    if (!TakeInteger(value, integer) || integer < least || integer > kMaxUInt)
        return Refuse(label, " must be set to a float");
    out = double(integer);
    return 0;
}

int ToFloat(PyObject *value, float &out, const char *label) {
    double number;
    if (ToDouble(value, number, label) != 0) return -1;
    out = float(number);
    return 0;
}

int ToBool(PyObject *value, bool &out, const char *label) {
    if (!PyInt_Check(value)) return Refuse(label, " must be set to a bool");
    out = PyInt_AS_LONG(value) != 0;
    return 0;
}

int ToString(PyObject *value, std::string &out, const char *label) {
    const Ref text = Ref::Take(PyUnicode_Check(value) ? PyUnicode_AsUTF8String(value) : PyObject_Str(value));
    if (!text) return Refuse(label, " must be set to a string.");
    out.assign(PyString_AS_STRING(text.Get()), size_t(PyString_GET_SIZE(text.Get())));
    return 0;
}

int ToCString(PyObject *value, std::unique_ptr<char[]> &out, const char *label) {
    std::string text;
    if (ToString(value, text, label) != 0) return -1;
    out = std::make_unique<char[]>(text.size() + 1);
    std::memcpy(out.get(), text.c_str(), text.size() + 1);
    return 0;
}

std::u16string ToUtf16(std::span<const Py_UNICODE> characters) {
    std::u16string result;
    result.reserve(characters.size());
    for (char32_t c : characters) {
        if (c > 0xFFFF) {
            result.push_back(char16_t(0xD800 + ((c - 0x10000) >> 10)));
            c = 0xDC00 + (c & 0x3FF);
        }
        result.push_back(char16_t(c));
    }
    return result;
}

Ref ToUnicode(PyObject *value) {
    if (!PyString_Check(value)) return Ref::Take(PyObject_Unicode(value));
    return Ref::Take(PyUnicode_DecodeUTF8(PyString_AS_STRING(value), PyString_GET_SIZE(value), nullptr));
}

int ToWString(PyObject *value, std::u16string &out, const char *label) {
    const Ref text = ToUnicode(value);
    if (!text) return Refuse(label, " must be set to a wide string.");
    const Py_UNICODE *characters = PyUnicode_AS_UNICODE(text.Get()); // terminated by a zero
    size_t count = 0;
    for (size_t units = 0; characters[count]; ++count)
        if ((units += characters[count] > 0xFFFF ? 2 : 1) > kMaxWideText) break;
    out = ToUtf16({characters, count});
    return 0;
}

int ToObject(PyObject *value, Ref &out) {
    out = value == Py_None ? Ref() : Ref::Share(value);
    return 0;
}

float PyNumberToFloat(PyObject *value) {
    if (PyFloat_Check(value)) return float(PyFloat_AS_DOUBLE(value));
    if (PyInt_Check(value)) return float(PyInt_AS_LONG(value));
    PyErr_SetString(PyExc_TypeError, "a float or int is required!");
    return 0;
}

PyObject *ReportArgumentError(const char *name, int minCount, std::span<const char *const> typeNames) {
    std::string types;
    for (const char *type : typeNames) {
        if (!types.empty()) types += ", ";
        types += CleanTypeName(type);
    }
    const int maxCount = int(typeNames.size());
    if (maxCount == 0) return PyErr_Format(PyExc_TypeError, "%s() brooks no arguments.", name);
    if (minCount == maxCount) {
        const char *plural = maxCount == 1 ? "" : "s";
        return PyErr_Format(PyExc_TypeError, "%s() expects %d argument%s of type%s %s", name, maxCount, plural, plural,
                            types.c_str());
    }
    return PyErr_Format(PyExc_TypeError, "%s() expects between %d and %d arguments of types %s", name, minCount,
                        maxCount, types.c_str());
}

} // namespace kivo::python
