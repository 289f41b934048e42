/*
 * Installs and removes a replacement for an attribute of an owner object. Enter looks up the
 * original and then hooks it; Exit undoes this only if the hook succeeded. The functions from
 * MakeHook hold their record weakly, so a script that keeps one does not keep the record alive,
 * and gets a RuntimeError once it is gone.
 */
#include "engine/python/sandbox/BaseRecord.h"

namespace kivo::python {

namespace {

// The `self` of a hook's function. It contains the function's definition, and exists as long as the function.
struct HookSelf {
    static HookSelf *Of(PyObject *capsule) { return static_cast<HookSelf *>(PyCapsule_GetPointer(capsule, nullptr)); }
    static PyObject *Call(PyObject *capsule, PyObject *arguments) {
        return BaseRecord::CallHook(Of(capsule)->record, arguments, nullptr);
    }

    std::weak_ptr<BaseRecord> record;
    std::string name;
    // Points into the name above, which must therefore be declared first; the object must not be
    // copied or moved.
    PyMethodDef definition{name.c_str(), Call, METH_VARARGS, ""};
};

bool RaiseMissing(const char *step, const std::string &name) {
    const std::string text = std::string(step) + R"(: can not find attribute\function\method ')" + name + "'";
    PyErr_Format(PyExc_AttributeError, "%.255s", text.c_str());
    return false;
}

} // namespace

bool BaseRecord::Enter() {
    if (std::exchange(isEntered_, true)) return false;
    // After a failure the record still counts as entered, so Exit must come before another
    // attempt.
    return isHooked_ = Lookup() && Hook();
}

bool BaseRecord::Exit() {
    if (!std::exchange(isEntered_, false)) return false;
    // If nothing was hooked, there is nothing to undo and this succeeds. Unhook is skipped when
    // Restore fails.
    return !std::exchange(isHooked_, false) || (Restore() && Unhook());
}

PyObject *BaseRecord::CallHook(const std::weak_ptr<BaseRecord> &record, PyObject *arguments, PyObject *keywords) {
    // The lock keeps the record alive until the call returns, even if the script drops it
    // meanwhile.
    if (const auto held = record.lock()) return held->Call(arguments, keywords).Release();
    PyErr_SetString(PyExc_RuntimeError, "The sandbox record of this function is gone");
    return nullptr;
}

Ref BaseRecord::MakeHook(const std::string &name) {
    auto *self = new HookSelf{weak_from_this(), name};
    const Ref capsule = Ref::Take(PyCapsule_New(self, nullptr, [](PyObject *last) { delete HookSelf::Of(last); }));
    // From here on the capsule owns self and deletes it, even if no function can be created.
    if (capsule) return Ref::Take(PyCFunction_NewEx(&self->definition, capsule.Get(), owner_.Get()));
    delete self;
    return {};
}

bool BaseRecord::GetAttr(const std::string &name, Ref &field) const {
    Ref found = Ref::Take(PyObject_GetAttrString(owner_.Get(), name.c_str()));
    if (!found) return RaiseMissing("GetAttr", name);
    field = std::move(found);
    return true;
}

bool BaseRecord::GetAttrFromDict(Ref &field) const {
    const Ref own = Ref::Take(PyObject_GetAttrString(owner_.Get(), "__dict__"));
    field = Ref::Take(own ? PyObject_GetItem(own.Get(), Ref::Take(PyString_FromString(name_.c_str())).Get()) : nullptr);
    // A missing key is no error: the field stays empty and the result is true, which tells an
    // inherited attribute from the owner's own.
    if (!field && !PyErr_ExceptionMatches(PyExc_KeyError)) return RaiseMissing("GetAttrFromDict", name_);
    PyErr_Clear();
    return true;
}

} // namespace kivo::python
