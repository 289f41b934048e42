#include "engine/python/sandbox/TemplateRecord.h"

#include "engine/common/log/LogPrint.h"
#include "engine/script/Module.h"

namespace kivo::python {

using Kind = SandboxTargetKind;

namespace {

// The function of the method that replaces a class function. Unlike a native function, it accepts keywords.
struct ClassFunctionRecord {
    std::weak_ptr<BaseRecord> record;
};

Ref MakeClassFunctionRecord(std::weak_ptr<BaseRecord> record) {
    using Object = Instance<ClassFunctionRecord>;
    static PyTypeObject *const type = RegisterType<ClassFunctionRecord>({
        .name = "ClassFunctionRecord",
        .doc = "instance function record",
        .refusal = {&PyExc_TypeError, "cannot create 'ClassFunctionRecord' instances"},
        .isSubclassable = false,
        .finish =
            [](PyTypeObject &made) {
                made.tp_call = [](PyObject *self, PyObject *arguments, PyObject *keywords) {
                    return BaseRecord::CallHook(Object::Of(self).record, arguments, keywords);
                };
            },
    });
    Ref object = Ref::Take(type ? detail::NewEntry<ClassFunctionRecord>(type, nullptr, nullptr) : nullptr);
    if (object) Object::Of(object.Get()).record = std::move(record);
    return object;
}

std::string TextOf(const Ref &object, const char *attribute, const std::string &otherwise) {
    const Ref text = Ref::Take(PyObject_GetAttrString(object.Get(), attribute));
    if (!text) PyErr_Clear();
    return text && PyString_Check(text.Get()) ? PyString_AS_STRING(text.Get()) : otherwise;
}

} // namespace

bool TemplateRecord::RaiseWrongKind(const char *wanted) const {
    std::string text = "'" + name_ + "' is not ";
    if (kind_ == Kind::InstanceFunction)
        text += std::string("an ") + wanted;
    else
        text += std::string("a ") + wanted + " in " + TextOf(owner_, "__module__", "?") + "." +
                TextOf(owner_, "__name__", "?");
    PyErr_Format(PyExc_AttributeError, "%.255s", (text + "!").c_str());
    return false;
}

bool TemplateRecord::CheckKind() {
    if (!GetAttrFromDict(replaced_)) return false;
    auto require = [this](bool isKind, const char *name) { return isKind || RaiseWrongKind(name); };
    auto isOwn = [this](PyTypeObject &type) { return replaced_ && PyObject_TypeCheck(replaced_.Get(), &type); };
    switch (kind_) {
    case Kind::InstanceFunction:
        return require(PyMethod_Check(target_.Get()), "instance function");
    case Kind::ClassFunction:
        return require(PyMethod_Check(target_.Get()), "class function");
    case Kind::StaticMethod:
        return require(isOwn(PyStaticMethod_Type), PyStaticMethod_Type.tp_name);
    case Kind::ClassMethod:
        return require(isOwn(PyClassMethod_Type), PyClassMethod_Type.tp_name);
    default:
        return true;
    }
}

// Sets the owner's attribute, or deletes it if `value` is null. A native class refuses new attributes, but accepts an
// entry in its dictionary.
bool TemplateRecord::Store(PyObject *value) const {
    auto *type = reinterpret_cast<PyTypeObject *>(owner_.Get());
    if (!PyType_Check(owner_.Get()) || kind_ == Kind::ClassFunction || kind_ == Kind::InstanceFunction)
        return PyObject_SetAttrString(owner_.Get(), name_.c_str(), value) == 0;
    PyType_Modified(type);
    return (value ? PyDict_SetItemString(type->tp_dict, name_.c_str(), value)
                  : PyDict_DelItemString(type->tp_dict, name_.c_str())) == 0;
}

bool TemplateRecord::Hook() {
    Ref hook = kind_ == Kind::ClassFunction ? MakeClassFunctionRecord(weak_from_this()) : MakeHook(name_);
    if (hook && kind_ == Kind::ClassFunction) hook = Ref::Take(PyMethod_New(hook.Get(), nullptr, owner_.Get()));
    return hook && Store(hook.Get());
}

bool TemplateRecord::Unhook() {
    if (!Store(replaced_.Get())) PyErr_Clear(); // if a script has deleted the hook
    return true;
}

Ref TemplateRecord::Unwrapped(const Ref &function) const {
    const bool isWrapped = kind_ == Kind::ClassFunction && PyMethod_Check(function.Get());
    return isWrapped ? Ref::Share(PyMethod_GET_FUNCTION(function.Get())) : function;
}

Ref TemplateRecord::CallTarget(PyObject *arguments, PyObject *keywords) const {
    return Ref::Take(PyObject_Call(Unwrapped(target_).Get(), arguments, keywords));
}

Ref TemplateRecord::Refuse(const char *format) const {
    common::LogWarning(format, (kind_ == Kind::ClassFunction ? TextOf(target_, "__name__", name_) : name_).c_str());
    return None();
}

Ref FunctionProtector::Call(PyObject *arguments, PyObject *keywords) {
    if (g_sandboxSwitches.isPrivileged) return CallTarget(arguments, keywords);
    return Refuse("Users are not supposed to invoke this function '%s'!");
}

} // namespace kivo::python
