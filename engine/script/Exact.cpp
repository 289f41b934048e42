#include "engine/script/Exact.h"

#include "engine/script/Integers.h"

#include <cxxabi.h>

namespace kivo::python {

bool detail::TakeInteger(PyObject *object, int64_t lowest, int64_t highest, int64_t &value) {
    return python::TakeInteger(object, value) && value >= lowest && value <= highest;
}

bool detail::TakeNumber(PyObject *object, double &value) {
    if (PyInt_Check(object)) { // first, because this tests a flag, while the test for a float may search the base types
        value = double(PyInt_AS_LONG(object));
    } else if (PyFloat_Check(object)) {
        value = PyFloat_AS_DOUBLE(object);
    } else {
        if (!PyLong_Check(object) || _PyLong_NumBits(object) >= size_t(std::numeric_limits<double>::max_exponent))
            return false;
        value = PyLong_AsDouble(object);
    }
    return true;
}

bool Exact<std::string>::Take(PyObject *object) {
    if (PyUnicode_Check(object)) return Take(Checked(PyUnicode_AsUTF8String(object)).Get());
    if (!PyString_Check(object)) return false;
    value.assign(PyString_AS_STRING(object), size_t(PyString_GET_SIZE(object)));
    return true;
}

namespace {

void ReplaceAll(std::string &text, std::string_view from, std::string_view to, size_t start = 0) {
    for (size_t at = text.find(from, start); at != text.npos; at = text.find(from, at + to.size()))
        text.replace(at, from.size(), to);
}

// Removes all template arguments that begin like this, including their own arguments.
void EraseArguments(std::string &text, std::string_view beginning) {
    for (size_t at; (at = text.find(beginning)) != text.npos;) {
        size_t end = at + beginning.size();
        for (int depth = 1; depth > 0 && end < text.size(); ++end) depth += (text[end] == '<') - (text[end] == '>');
        text.erase(at, end - at + (text[end] == ' '));
    }
}

} // namespace

// The compiler's name for the type, without default template arguments.
std::string TypeName::ToString() const {
    if (alias) return alias;
    const std::unique_ptr<char, void (*)(void *)> spelled(abi::__cxa_demangle(type->name(), nullptr, nullptr, nullptr),
                                                          std::free);
    std::string name = spelled ? spelled.get() : type->name();
    EraseArguments(name, ", std::allocator<");
    EraseArguments(name, ", std::char_traits<");
    ReplaceAll(name, "std::__cxx11::basic_string<char>", "std::string");
    ReplaceAll(name, "std::basic_string_view<char>", "std::string");
    ReplaceAll(name, "char const*", "const char*");
    ReplaceAll(name, "_object*", "PyObject*");
    if (const size_t parameters = name.find('('); parameters != name.npos) ReplaceAll(name, "*", " *", parameters);
    return name;
}

void RaiseMismatch(size_t position, const TypeName &type) {
    Raise(PyExc_RuntimeError, "cannot convert argument %zu to %s", position, type.ToString().c_str());
}

} // namespace kivo::python
