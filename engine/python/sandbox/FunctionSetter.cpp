/*
 * Saves the value of a setting before a script's first call of its function, and gives it back
 * through the same function at the exit. Call refuses if the setter is read-only; otherwise it
 * lets Remember save the value and then calls the target. Restore replays what was saved.
 */
#include "engine/python/sandbox/FunctionSetter.h"

#include "engine/script/Errors.h"

#include <algorithm>
#include <vector>

namespace kivo::python {

using Kind = SandboxTargetKind;

// Number of parameters, or -1 for a native function.
static long CountParameters(PyObject *function) {
    // Native functions have no `func_code`, which is not an error here. The count includes `self`,
    // but not `*args`.
    const Ref code = Ref::Take(PyObject_GetAttrString(function, "func_code"));
    if (!code) PyErr_Clear();
    return code && PyCode_Check(code.Get()) ? reinterpret_cast<PyCodeObject *>(code.Get())->co_argcount : -1;
}

bool FunctionSetter::Prepare() {
    if (!options_.getter.empty() && !GetAttr(options_.getter, getter_)) return false;
    // `def f(self, v)` counts 2 and a global `def f(v)` counts 1, yet both take one value. The -1
    // of a native function matches neither.
    const bool hasSelf = kind_ != Kind::GlobalFunction && kind_ != Kind::StaticMethod;
    takesOneValue_ = CountParameters(target_.Get()) == (hasSelf ? 2 : 1);
    settings_.clear();
    return true;
}

void FunctionSetter::Remember(PyObject *instance) {
    // Add the entry before the getter runs, because the getter may call the setter.
    if (!settings_.try_emplace(instance, Setting{Ref::Share(instance), {}, count_++}).second) return;
    const bool hasGetter = getter_ && getter_.Get() != Py_None;
    Ref value = hasGetter ? Ref::Take(PyObject_CallFunctionObjArgs(Unwrapped(getter_).Get(), instance, nullptr))
                          : options_.value;
    if (!value) CheckScriptError();
    const auto setting = settings_.find(instance); // gone if the getter has left the sandbox
    if (setting == settings_.end()) return;
    // Without an instance, a failed getter leaves its empty entry behind: it is not asked again,
    // and Restore skips the entry.
    if (value || !instance)
        setting->second.value = std::move(value);
    else
        settings_.erase(setting); // the instance's next call tries again
}

Ref FunctionSetter::Call(PyObject *arguments, PyObject *keywords) {
    if (options_.isReadOnly) return Refuse("Function '%s' is read-only!");
    if (kind_ != Kind::ClassFunction)
        Remember(nullptr);
    else if (PyTuple_GET_SIZE(arguments) > 0)
        Remember(PyTuple_GET_ITEM(arguments, 0));
    return CallTarget(arguments, keywords);
}

// Values (1, 2) become the arguments (instance, 1, 2), or stay (1, 2) if there is no instance.
bool FunctionSetter::PutBack(const Setting &setting, const Ref &values) const {
    const Ref front = Ref::Take(PyTuple_Pack(setting.instance ? 1 : 0, setting.instance.Get()));
    const Ref arguments = Ref::Take(front && values ? PySequence_Concat(front.Get(), values.Get()) : nullptr);
    if (arguments && CallTarget(arguments.Get())) return true;
    PyErr_Clear();
    return false;
}

bool FunctionSetter::Restore() {
    std::vector<Setting> settings;
    // Moved out first, because the target may run scripts that change settings_.
    for (auto &[instance, setting] : std::exchange(settings_, {})) settings.push_back(std::move(setting));
    std::ranges::sort(settings, {}, &Setting::number);
    for (const Setting &setting : settings) {
        if (!setting.value) continue;
        // A saved (1, 2) is tried as f(1, 2), then as f((1, 2)) if that fails. With
        // takesOneValue_, only the second form is used.
        if (!takesOneValue_ && PyTuple_Check(setting.value.Get()) && PutBack(setting, setting.value)) continue;
        PutBack(setting, Ref::Take(PyTuple_Pack(1, setting.value.Get())));
    }
    return true;
}

} // namespace kivo::python
