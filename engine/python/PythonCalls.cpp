// The host's calls from the engine into scripts.

#include "engine/common/log/LogPrint.h"
#include "engine/game/IGame.h"
#include "engine/python/Scope.h"
#include "engine/script/Errors.h"

#include <cstring>
#include <iterator>

namespace kivo::python {

using common::g_interfaces;
using common::LogPrint;

// Tells the game that a script runs, so that one that never returns is noticed. Calls nest; the outermost counts.
class Python::CallScope : Scope {
public:
    explicit CallScope(Python &host) : Scope(host), depth_(host.callDepth_) {
        if (depth_++ == 0 && g_interfaces.game) g_interfaces.game->BeginScriptCall();
    }
    ~CallScope() {
        if (--depth_ == 0 && g_interfaces.game) g_interfaces.game->EndScriptCall();
    }

private:
    int &depth_;
};

namespace {

bool IsSameText(const char *a, const char *b) {
    while (*a && *a == *b) ++a, ++b;
    return *a == *b;
}

// A name that callers pass as a literal, again and again: the interpreter's string for it, and where in a dictionary's
// table it was found last.
struct Name {
    const char *text;
    Ref key;
    Py_ssize_t place;
};

Name *FindName(const char *text) {
    static Name names[256];
    Name &name = names[(reinterpret_cast<uintptr_t>(text) >> 3) % std::size(names)];
    // The same address may hold another text by now.
    if (name.text == text && IsSameText(PyString_AS_STRING(name.key.Get()), text)) return &name;
    Ref key = Ref::Take(PyString_InternFromString(text));
    if (!key) return nullptr;
    name = {text, std::move(key), 0};
    return &name;
}

// Borrowed; null when it is absent.
PyObject *FindItem(PyObject *dictionary, Name &name) {
    auto &dict = *reinterpret_cast<PyDictObject *>(dictionary);
    const PyDictEntry &last = dict.ma_table[name.place & dict.ma_mask];
    if (last.me_key == name.key.Get()) return last.me_value;
    const PyDictEntry *entry = dict.ma_lookup(&dict, name.key.Get(), PyObject_Hash(name.key.Get()));
    if (!entry || !entry->me_value) return nullptr;
    name.place = entry - dict.ma_table;
    name.key = Ref::Share(entry->me_key); // an equal text; the next search meets the very same object
    return entry->me_value;
}

// What an imported module holds under a name, without the importer and the general search for attributes: borrowed, or
// null when that takes them. Hot.
PyObject *FindLoaded(const char *moduleName, const char *attribute) {
    Name *module = FindName(moduleName), *name = FindName(attribute);
    PyObject *object = module && name ? FindItem(_PyThreadState_Current->interp->modules, *module) : nullptr;
    return object && PyModule_CheckExact(object) ? FindItem(PyModule_GetDict(object), *name) : nullptr;
}

// Nearly all calls pass a few numbers and texts to a plain function of a script: "(ii)" is read here, without the
// interpreter's general reader of formats, and the function called as the interpreter itself does, without a tuple.
class PlainArguments {
public:
    ~PlainArguments() {
        for (size_t i = 0; i < count_; ++i) Py_DECREF(items_[i]);
    }
    // False, with nothing kept, for any other format.
    bool Read(const char *format, va_list arguments) {
        if (*format++ != '(') return false;
        for (; *format == 'i' || *format == 's' || *format == 'f'; ++format) {
            if (count_ == std::size(items_)) return false;
            PyObject *item = nullptr;
            if (*format == 'i')
                item = PyInt_FromLong(va_arg(arguments, int));
            else if (*format == 'f')
                item = PyFloat_FromDouble(va_arg(arguments, double));
            else if (const char *text = va_arg(arguments, const char *))
                item = PyString_FromString(text);
            if (!item) return false;
            items_[count_++] = item;
        }
        return format[0] == ')' && !format[1];
    }
    Ref Call(PyObject *function) {
        PyObject *defaults = PyFunction_GET_DEFAULTS(function);
        return Ref::Take(PyEval_EvalCodeEx(
            reinterpret_cast<PyCodeObject *>(PyFunction_GET_CODE(function)), PyFunction_GET_GLOBALS(function), nullptr,
            items_, int(count_), nullptr, 0, defaults ? &PyTuple_GET_ITEM(defaults, 0) : nullptr,
            defaults ? int(PyTuple_GET_SIZE(defaults)) : 0, PyFunction_GET_CLOSURE(function)));
    }

private:
    PyObject *items_[8];
    size_t count_ = 0;
};

bool TakeExpected(PyObject *exception) {
    if (!PyErr_ExceptionMatches(exception)) return false;
    PyErr_Clear();
    return true;
}

// One letter, for there is one place to write to. Everything but "O" is a copy: the result may die with this call.
bool IsResultFormat(const char *format) {
    return format && format[0] && !format[1] && std::strchr("ObBhHiIlkLKnfdDc", format[0]);
}

// The last step of every operation that has a result: 0 or -1.
int ConvertResult(Ref result, const char *format, void *out) {
    if (!result) return PyErr_Occurred() ? -1 : 0;
    if (!out) return 0;
    if (format && format[0] == 'i' && !format[1] && PyInt_CheckExact(result.Get())) {
        const long number = PyInt_AS_LONG(result.Get());
        if (number == int(number)) {
            *static_cast<int *>(out) = int(number);
            return 0;
        }
    }
    if (!IsResultFormat(format)) {
        PyErr_Format(PyExc_SystemError, "A result cannot be read as \"%s\"", format ? format : "");
        return -1;
    }
    if (!PyArg_Parse(result.Get(), format, out)) return -1;
    if (*format == 'O') (void)result.Release(); // the caller's now
    return 0;
}

} // namespace

int Python::CallFunction(const char *moduleName, const char *functionName, bool mayBeMissing, const char *resultFormat,
                         void *out, const char *format, va_list arguments) {
    if (!isStarted_) return -1;
    CallScope scope(*this);
    Ref function = Ref::Share(FindLoaded(moduleName, functionName));
    if (!function) {
        Ref module = Ref::Take(PyImport_ImportModule(moduleName));
        // Importers that read archives raise NameError for a file that is not there.
        if (!module) return mayBeMissing && TakeExpected(PyExc_NameError) ? 0 : -1;
        function = Ref::Take(PyObject_GetAttrString(module.Get(), functionName));
        if (!function) return mayBeMissing && TakeExpected(PyExc_AttributeError) ? 0 : -2;
    }
    if (mayBeMissing && function.Get() == Py_None) return 0;
    if (PyFunction_Check(function.Get())) {
        PlainArguments plain;
        va_list again;
        va_copy(again, arguments);
        const bool isPlain = plain.Read(format, again);
        va_end(again);
        if (isPlain) return ConvertResult(plain.Call(function.Get()), resultFormat, out);
    }
    Ref tuple = Ref::Take(Py_VaBuildValue(format, arguments));
    if (!tuple) return -3;
    return ConvertResult(Ref::Take(PyObject_CallObject(function.Get(), tuple.Get())), resultFormat, out);
}

int Python::CallModuleFunctionStrict(const char *module, const char *function, const char *resultFormat, void *out,
                                     const char *format, ...) {
    va_list arguments;
    va_start(arguments, format);
    int result = CallFunction(module, function, false, resultFormat, out, format, arguments);
    va_end(arguments);
    return result;
}

int Python::CallModuleFunction(const char *module, const char *function, const char *resultFormat, void *out,
                               const char *format, ...) {
    va_list arguments;
    va_start(arguments, format);
    int result = CallFunction(module, function, true, resultFormat, out, format, arguments);
    va_end(arguments);
    return result;
}

int Python::GetModuleAttr(const char *moduleName, const char *name, const char *format, void *out) {
    if (!isStarted_) return -1;
    Scope scope(*this);
    Ref module = Ref::Take(PyImport_ImportModule(moduleName));
    if (!module) {
        LogPrint(30, "Can't load \"%s\"", moduleName);
        return -1;
    }
    Ref attribute = Ref::Take(PyObject_GetAttrString(module.Get(), name));
    if (!attribute) {
        TakeExpected(PyExc_AttributeError);
        LogPrint(30, "Can't get \"%s.%s\"", moduleName, name);
        return -1;
    }
    return ConvertResult(attribute, format, out);
}

int Python::GetOptionalModuleAttr(const char *moduleName, const char *name, const char *format, void *out) {
    if (!isStarted_) return -1;
    Scope scope(*this);
    Ref module = Ref::Take(PyImport_ImportModule(moduleName));
    if (!module) return TakeExpected(PyExc_NameError) ? 1 : -1;
    Ref attribute = Ref::Take(PyObject_GetAttrString(module.Get(), name));
    if (!attribute) return TakeExpected(PyExc_AttributeError) ? 1 : -2;
    return attribute.Get() == Py_None ? 1 : ConvertResult(attribute, format, out);
}

int Python::SetModuleAttr(const char *moduleName, const char *name, const char *format, ...) {
    if (!isStarted_) return -1;
    Scope scope(*this);
    Ref module = Ref::Take(PyImport_ImportModule(moduleName));
    if (!module) {
        LogPrint(30, "Can't load %s", moduleName);
        return -1;
    }
    va_list arguments;
    va_start(arguments, format);
    Ref value = Ref::Take(Py_VaBuildValue(format, arguments));
    va_end(arguments);
    return value ? PyObject_SetAttrString(module.Get(), name, value.Get()) : -1;
}

PyObject *Python::FindObject(const char *moduleName, const char *dottedName) {
    if (!isStarted_) return nullptr;
    Scope scope(*this);
    Ref object = Ref::Take(PyImport_ImportModule(moduleName));
    if (!object) {
        LogPrint(30, "Can't load module \"%s\"", moduleName);
        return nullptr;
    }
    for (std::string_view rest = dottedName;;) {
        const size_t dot = rest.find('.');
        object = Ref::Take(PyObject_GetAttrString(object.Get(), std::string(rest.substr(0, dot)).c_str()));
        if (dot == rest.npos || !object) {
            if (!object) {
                TakeExpected(PyExc_AttributeError);
                LogPrint(30, dot == rest.npos ? "Failed to locate object \"%s.%s\"!" : "Can't get object \"%s.%s\"",
                         moduleName, dottedName);
            }
            return object.Release();
        }
        rest.remove_prefix(dot + 1);
    }
}

int Python::CallMethod(PyObject *object, const char *method, const char *resultFormat, void *out, const char *format,
                       ...) {
    if (!isStarted_) return -1;
    Scope scope(*this);
    Ref callable = Ref::Take(PyObject_GetAttrString(object, method));
    if (!callable) {
        PyErr_Clear();
        LogPrint(30, "Can't get method: %s", method);
        return -1;
    }
    va_list arguments;
    va_start(arguments, format);
    Ref tuple = Ref::Take(Py_VaBuildValue(format, arguments));
    va_end(arguments);
    if (!tuple) return -1;
    return ConvertResult(Ref::Take(PyObject_CallObject(callable.Get(), tuple.Get())), resultFormat, out);
}

} // namespace kivo::python
