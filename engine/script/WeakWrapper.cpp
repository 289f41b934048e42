/*
 * Keeps a script object and its native object from outliving each other unnoticed. The wrapper and
 * the link point at each other, and Wrapper::Detach clears both pointers together. A retained link
 * also owns one reference to the script object, which keeps it alive without other holders.
 */
#include "engine/script/WeakWrapper.h"

#include "engine/script/Type.h"

namespace kivo::python {

void Wrapper::Attach(ScriptLink *link) {
    Detach();
    isAlive_ = true;
    if (!link) return;
    link->Detach();
    link->wrapper_ = this;
    link_ = link;
    // Detaching the link's former wrapper released its reference but left isRetained_ set, so the
    // new wrapper needs one of its own.
    if (link->isRetained_) Py_INCREF(GetObject());
}

void Wrapper::EndAll(PyTypeObject *type) {
    if (!type || g_interpreterEnded) return;
    // The garbage collector has a list of all objects.
    const Ref collector = Ref::Take(PyImport_ImportModule("gc"));
    char list[] = "get_objects";
    const Ref objects = Ref::Take(collector ? PyObject_CallMethod(collector.Get(), list, nullptr) : nullptr);
    // The list owns a reference to each object, so an End that releases others cannot free an
    // entry still to come.
    for (Py_ssize_t i = 0; objects && i < PyList_GET_SIZE(objects.Get()); ++i) {
        PyObject *object = PyList_GET_ITEM(objects.Get(), i);
        if (PyObject_TypeCheck(object, type)) Instance<Wrapper>::Of(object).End();
    }
    PyErr_Clear();
}

void Wrapper::Detach() {
    // Clearing the flag first makes a nested call, such as the one from the destructor, return at
    // once.
    if (!std::exchange(isAlive_, false)) return;
    ScriptLink *link = std::exchange(link_, nullptr);
    if (link) link->wrapper_ = nullptr;
    // Released last, because this may destroy the wrapper.
    const Ref retained = Ref::Take(link && link->isRetained_ ? GetObject() : nullptr);
    OnDetach();
}

// A wrapper without references is still attached while the callbacks of its weak references run. They must not revive
// it.
PyObject *ScriptLink::Get() const {
    return wrapper_ && Py_REFCNT(wrapper_->GetObject()) > 0 ? wrapper_->GetObject() : nullptr;
}

void ScriptLink::Detach() {
    if (wrapper_) wrapper_->Detach();
}

void ScriptLink::SetRetained(bool isRetained) {
    if (!isRetained) return Drop(Unretain());
    if (isRetained_) return;
    // The new reference is kept on purpose, until Unretain hands it out. Without a usable object,
    // the link detaches before the flag is set, or Wrapper::Detach would release a reference that
    // was never taken.
    if (!Share()) Detach();
    isRetained_ = true;
}

PyObject *ScriptLink::Unretain() {
    if (!isRetained_) return nullptr;
    PyObject *object = Get();
    // Cleared before Detach, so that the reference passes to the caller, who must release it. At a
    // count of 1 it is the last one, and the wrapper is detached before it dies.
    isRetained_ = false;
    if (!object || Py_REFCNT(object) == 1) Detach();
    return object;
}

bool ScriptLink::IsOnlyHolder() const { return isRetained_ && wrapper_ && Py_REFCNT(wrapper_->GetObject()) == 1; }

bool ScriptLink::ShowRetained(Visitor &visit) const {
    PyObject *object = isRetained_ ? Get() : nullptr;
    visit.Show(object);
    return object;
}

PyObject *ScriptLink::Share() const {
    PyObject *object = Get();
    Py_XINCREF(object);
    return object;
}

void ScriptLink::Drop(PyObject *reference) { const Ref dropped = Ref::Take(reference); }

} // namespace kivo::python
