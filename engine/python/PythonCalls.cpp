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

bool ClearExpectedError(PyObject *exception) {
    if (!PyErr_ExceptionMatches(exception)) return false;
    PyErr_Clear();
    return true;
}

// Importers that read archives raise NameError for a missing file. If one has done so, clears the exception and returns
// true. A NameError from a module's own code stays pending.
bool ClearMissingModuleError() {
    auto *entry = reinterpret_cast<PyTracebackObject *>(_PyThreadState_Current->curexc_traceback);
    for (; entry; entry = entry->tb_next)
        if (!std::strcmp(PyString_AS_STRING(entry->tb_frame->f_code->co_name), "<module>")) return false;
    return ClearExpectedError(PyExc_NameError);
}

// Whether another thread is still running the module's top-level code.
bool IsBeingImported(PyObject *module) {
    const PyThreadState *self = _PyThreadState_Current;
    for (const PyThreadState *thread = self->interp->tstate_head; thread; thread = thread->next)
        for (const PyFrameObject *frame = thread == self ? nullptr : thread->frame; frame; frame = frame->f_back)
            if (frame->f_locals == PyModule_GetDict(module)) return true;
    return false;
}

// Every frame calls scripts, so a module that is already loaded is returned without an import. An import would also
// wait for the imports of other threads.
Ref ImportModule(const char *name) {
    PyObject *loaded = PyDict_GetItemString(PyImport_GetModuleDict(), name);
    const bool isThere = loaded && PyModule_CheckExact(loaded) && !IsBeingImported(loaded);
    return isThere ? Ref::Share(loaded) : Ref::Take(PyImport_ImportModule(name));
}

// If the function may be missing, returns null without an exception, because few games have all functions that a frame
// calls.
Ref FindFunction(PyObject *module, const char *name, bool mayBeMissing) {
    if (PyModule_CheckExact(module)) {
        PyObject *found = PyDict_GetItemString(PyModule_GetDict(module), name);
        const bool mayBeInherited = name[0] == '_';
        if (found || (mayBeMissing && !mayBeInherited)) return Ref::Share(found);
    }
    return Ref::Take(PyObject_GetAttrString(module, name));
}

// Warns about functions whose name looks like a misspelled `name`. The client never calls them, so the game would not
// run or not react to its player. Searches a module again only when its size has changed.
void WarnOfMisspelledFunctions(PyObject *module, const char *name) {
    if (!PyModule_CheckExact(module)) return;
    PyObject *members = PyModule_GetDict(module), *key, *value;
    static auto &sizes = *new std::map<std::string, Py_ssize_t, std::less<>>; // by the name that is missing
    const auto known = sizes.find(std::string_view(name));
    if (known != sizes.end() && known->second == PyDict_Size(members)) return;
    sizes[name] = PyDict_Size(members);
    for (Py_ssize_t at = 0; PyDict_Next(members, &at, &key, &value);) {
        const char *member = PyString_Check(key) ? PyString_AS_STRING(key) : "";
        if (PyMethod_Check(value)) value = PyMethod_GET_FUNCTION(value);
        const bool isGetter = std::string_view(member).starts_with("get_"); // "get_" is not a misspelled "set_"
        if (!PyFunction_Check(value) || !sys::IsMisspelled(member, name) || isGetter) continue;
        const auto *code = reinterpret_cast<PyCodeObject *>(PyFunction_GET_CODE(value));
        const char *owner = PyModule_GetName(module);
        WarnAuthor("%s, line %d: the client calls %s.%s, not %s", PyString_AS_STRING(code->co_filename),
                   code->co_firstlineno, owner, name, member);
    }
}

// Only one letter, because there is one output. All except "O" copy the value, because the result may be destroyed
// after the call.
bool IsResultFormat(const char *format) {
    return format && format[0] && !format[1] && std::strchr("ObBhHiIlkLKnfdDc", format[0]);
}

// Writes a result to `out`, as the last step of every function that has one. Returns 0 or -1.
int ConvertResult(Ref result, const char *format, void *out) {
    if (!result) return PyErr_Occurred() ? -1 : 0;
    if (!out) return 0;
    if (!IsResultFormat(format)) {
        PyErr_Format(PyExc_SystemError, "A result cannot be read as \"%s\"", format ? format : "");
        return -1;
    }
    if (!PyArg_Parse(result.Get(), format, out)) return -1;
    if (*format == 'O') (void)result.Release(); // now owned by the caller
    return 0;
}

} // namespace

int Python::CallFunction(const char *moduleName, const char *functionName, bool mayBeMissing, const char *resultFormat,
                         void *out, const char *format, va_list arguments) {
    if (!isStarted_) return -1;
    Scope scope(*this);
    const ScriptCall call; // importing the module runs scripts, too
    const Ref module = ImportModule(moduleName);
    if (!module) return mayBeMissing && ClearMissingModuleError() ? 0 : -1;
    const Ref function = FindFunction(module.Get(), functionName, mayBeMissing);
    if (!function && mayBeMissing && !PyErr_Occurred()) WarnOfMisspelledFunctions(module.Get(), functionName);
    if (!function) return mayBeMissing && (!PyErr_Occurred() || ClearExpectedError(PyExc_AttributeError)) ? 0 : -2;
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
        ClearExpectedError(PyExc_AttributeError);
        LogPrint(30, "Can't get \"%s.%s\"", moduleName, name);
        return -1;
    }
    return ConvertResult(attribute, format, out);
}

int Python::GetOptionalModuleAttr(const char *moduleName, const char *name, const char *format, void *out) {
    if (!isStarted_) return -1;
    Scope scope(*this);
    const Ref module = ImportModule(moduleName);
    if (!module) return ClearMissingModuleError() ? 1 : -1;
    Ref attribute = Ref::Take(PyObject_GetAttrString(module.Get(), name));
    if (!attribute) return ClearExpectedError(PyExc_AttributeError) ? 1 : -2;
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
                ClearExpectedError(PyExc_AttributeError);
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

// Pooled, so that the events of a frame do not allocate memory.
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
