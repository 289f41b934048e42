// The host's calls from the engine into scripts.

#include "engine/common/log/LogPrint.h"
#include "engine/common/memory/ObjectPool.h"
#include "engine/framework/Text.h"
#include "engine/game/IGame.h"
#include "engine/game/loop/CallbackEvents.h"
#include "engine/python/Scope.h"
#include "engine/script/Errors.h"
#include "engine/script/Mistakes.h"
#include "engine/script/PyCallback.h"
#include "engine/script/ScriptCall.h"

#include <cstring>
#include <frameobject.h>
#include <map>

namespace kivo::python {

using common::g_interfaces;
using common::LogError;
using common::LogPrint;

namespace {

bool TakeExpected(PyObject *exception) {
    if (!PyErr_ExceptionMatches(exception)) return false;
    PyErr_Clear();
    return true;
}

// Importers that read archives raise NameError for a file that is not there. A module's own code is no importer.
bool TakeMissingModule() {
    auto *entry = reinterpret_cast<PyTracebackObject *>(_PyThreadState_Current->curexc_traceback);
    for (; entry; entry = entry->tb_next)
        if (!std::strcmp(PyString_AS_STRING(entry->tb_frame->f_code->co_name), "<module>")) return false;
    return TakeExpected(PyExc_NameError);
}

// Whether another thread still runs the module's own code, in which it is made.
bool IsInTheMaking(PyObject *module) {
    const PyThreadState *self = _PyThreadState_Current;
    for (const PyThreadState *thread = self->interp->tstate_head; thread; thread = thread->next)
        for (const PyFrameObject *frame = thread == self ? nullptr : thread->frame; frame; frame = frame->f_back)
            if (frame->f_locals == PyModule_GetDict(module)) return true;
    return false;
}

// Every frame calls into scripts, so a module that is there takes no importer. That would also wait for whatever other
// threads import.
Ref ImportModule(const char *name) {
    PyObject *loaded = PyDict_GetItemString(PyImport_GetModuleDict(), name);
    const bool isThere = loaded && PyModule_CheckExact(loaded) && !IsInTheMaking(loaded);
    return isThere ? Ref::Share(loaded) : Ref::Take(PyImport_ImportModule(name));
}

// Null without an exception where it may be missing: few games have all the functions that a frame calls.
Ref FindFunction(PyObject *module, const char *name, bool mayBeMissing) {
    if (PyModule_CheckExact(module)) {
        PyObject *found = PyDict_GetItemString(PyModule_GetDict(module), name);
        const bool mayBeInherited = name[0] == '_';
        if (found || (mayBeMissing && !mayBeInherited)) return Ref::Share(found);
    }
    return Ref::Take(PyObject_GetAttrString(module, name));
}

// The game stands still, or does not hear its player, when the author has misspelt what the client calls. Looks a
// module through whenever it has grown.
void TellMisspelt(PyObject *module, const char *name) {
    if (!PyModule_CheckExact(module)) return;
    PyObject *members = PyModule_GetDict(module), *key, *value;
    static auto &sizes = *new std::map<std::string, Py_ssize_t, std::less<>>; // by the name that was looked for
    const auto known = sizes.find(std::string_view(name));
    if (known != sizes.end() && known->second == PyDict_Size(members)) return;
    sizes[name] = PyDict_Size(members);
    for (Py_ssize_t at = 0; PyDict_Next(members, &at, &key, &value);) {
        const char *member = PyString_Check(key) ? PyString_AS_STRING(key) : "";
        if (PyMethod_Check(value)) value = PyMethod_GET_FUNCTION(value);
        const bool isGetter = std::string_view(member).starts_with("get_"); // no slip for the client's "set_"
        if (!PyFunction_Check(value) || !sys::IsMisspelt(member, name) || isGetter) continue;
        const auto *code = reinterpret_cast<PyCodeObject *>(PyFunction_GET_CODE(value));
        const char *owner = PyModule_GetName(module);
        WarnAuthor("%s, line %d: the client calls %s.%s, not %s", PyString_AS_STRING(code->co_filename),
                   code->co_firstlineno, owner, name, member);
    }
}

// One letter, for there is one place to write to. Everything but "O" is a copy: the result may die with this call.
bool IsResultFormat(const char *format) {
    return format && format[0] && !format[1] && std::strchr("ObBhHiIlkLKnfdDc", format[0]);
}

// The last step of every operation that has a result: 0 or -1.
int ConvertResult(Ref result, const char *format, void *out) {
    if (!result) return PyErr_Occurred() ? -1 : 0;
    if (!out) return 0;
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
    Scope scope(*this);
    const ScriptCall call; // importing the module runs scripts, too
    const Ref module = ImportModule(moduleName);
    if (!module) return mayBeMissing && TakeMissingModule() ? 0 : -1;
    const Ref function = FindFunction(module.Get(), functionName, mayBeMissing);
    if (!function && mayBeMissing && !PyErr_Occurred()) TellMisspelt(module.Get(), functionName);
    if (!function) return mayBeMissing && (!PyErr_Occurred() || TakeExpected(PyExc_AttributeError)) ? 0 : -2;
    if (mayBeMissing && function.Get() == Py_None) return 0;
    Ref tuple = Ref::Take(Py_VaBuildValue(format, arguments));
    if (!tuple) return -3;
    return ConvertResult(CallScript(function, tuple.Get()), resultFormat, out);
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
    const Ref module = ImportModule(moduleName);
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
    const Ref module = ImportModule(moduleName);
    if (!module) return TakeMissingModule() ? 1 : -1;
    Ref attribute = Ref::Take(PyObject_GetAttrString(module.Get(), name));
    if (!attribute) return TakeExpected(PyExc_AttributeError) ? 1 : -2;
    return attribute.Get() == Py_None ? 1 : ConvertResult(attribute, format, out);
}

int Python::SetModuleAttr(const char *moduleName, const char *name, const char *format, ...) {
    if (!isStarted_) return -1;
    Scope scope(*this);
    const Ref module = ImportModule(moduleName);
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
    Ref object = ImportModule(moduleName);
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
    return ConvertResult(CallScript(callable, tuple.Get()), resultFormat, out);
}

namespace {

// The events of one frame take no memory from the heap.
class PooledGameEvent final : public game::GameEvent<PyCallback> {
public:
    using GameEvent::GameEvent;
    void Release() override;
};
common::ObjectPool<PooledGameEvent> gameEvents;

void PooledGameEvent::Release() { gameEvents.Free(this); }

} // namespace

void Python::AddGameEvent(const char *function, const char *format, ...) {
    PyObject *callable = nullptr;
    int result = GetOptionalModuleAttr("game", function, "O", &callable);
    if (result < 0) LogError("AddGameEvent: get function \"%s\" failed!", function);
    if (result != 0 || !callable) return;
    Scope scope(*this);
    Ref owned = Ref::Take(callable);
    va_list list;
    va_start(list, format);
    Ref arguments = Ref::Take(Py_VaBuildValue(format, list));
    va_end(list);
    if (!arguments) {
        LogError("AddGameEvent: create args \"%s\" failed!", format);
        return;
    }
    if (auto *event = gameEvents.Alloc(PyCallback(callable, arguments.Get()))) g_interfaces.game->RegisterEvent(event);
}

} // namespace kivo::python
