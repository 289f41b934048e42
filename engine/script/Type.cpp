#include "engine/script/Type.h"

#include "engine/common/RoundUp.h"
#include "engine/script/KeptTable.h"
#include "engine/script/ScriptCall.h"

#include <cstring>
#include <map>
#include <vector>

namespace kivo::python {

namespace {

struct RegisteredType {
    PyTypeObject *type;
    newfunc make;
    Refusal refusal;
    const char *fixedText;
};
auto &types = *new std::map<std::string_view, RegisteredType>; // by name; never freed, as the interpreter uses them

// Returns the first engine type among `type` and its bases that passes the test. A slot that calls this was inherited
// from such a type, so it always finds one.
template <class Test>
const RegisteredType *FindNearest(const PyTypeObject *type, Test test) {
    for (; type; type = type->tp_base) {
        auto found = types.find(type->tp_name);
        if (found != types.end() && found->second.type == type && test(found->second)) return &found->second;
    }
    return nullptr;
}

PyObject *RefuseNew(PyTypeObject *type, PyObject *, PyObject *) {
    const RegisteredType *own = FindNearest(type, [](const RegisteredType &t) { return t.refusal.exception; });
    if (!own) return PyErr_Format(PyExc_TypeError, "cannot create '%s' instances", type->tp_name);
    PyErr_SetString(*own->refusal.exception, own->refusal.text);
    return nullptr;
}

PyObject *GetFixedText(PyObject *self) {
    const RegisteredType *own = FindNearest(Py_TYPE(self), [](const RegisteredType &t) { return t.fixedText; });
    return PyString_FromString(own ? own->fixedText : Py_TYPE(self)->tp_name);
}

// Returns the attribute dictionary. Null if there is none, or if a script's class has added it and manages it itself.
PyObject **FindDictionary(PyObject *self) {
    return GetOwnType(Py_TYPE(self))->tp_dictoffset ? _PyObject_GetDictPtr(self) : nullptr;
}

// Adds a pointer behind the value and returns its offset. Each type has its own offset, because a derived type's value
// is longer.
Py_ssize_t AddPointer(PyTypeObject &type) {
    constexpr Py_ssize_t size = sizeof(PyObject *);
    const Py_ssize_t offset = common::RoundUp(type.tp_basicsize, size);
    type.tp_basicsize = offset + size;
    return offset;
}

// Creates an object that the garbage collector knows, as the interpreter does, but never starts a collection. A
// collection could run any script, while the code that creates a wrapper is using the native object.
PyObject *AllocateCollectable(PyTypeObject *type, Py_ssize_t) {
    auto *notes = static_cast<PyGC_Head *>(PyObject_MALLOC(sizeof(PyGC_Head) + size_t(type->tp_basicsize)));
    if (!notes) return PyErr_NoMemory();
    auto *object = reinterpret_cast<PyObject *>(notes + 1);
    std::memset(object, 0, size_t(type->tp_basicsize));
    notes->gc.gc_refs = _PyGC_REFS_UNTRACKED;
    (void)PyObject_INIT(object, type);
    _PyObject_GC_TRACK(object);
    return object;
}
void FreeCollectable(void *object) { PyObject_FREE(static_cast<PyGC_Head *>(object) - 1); }

void AddOptions(PyTypeObject &type, const detail::TypeLayout &layout) {
    const PyTypeObject &base = type.tp_base ? *type.tp_base : PyBaseObject_Type;
    if (layout.hasWeakReferences || base.tp_weaklistoffset) type.tp_weaklistoffset = AddPointer(type);
    if (layout.hasDictionary || base.tp_dictoffset) type.tp_dictoffset = AddPointer(type);
    if (!type.tp_traverse) {
        type.tp_traverse = base.tp_traverse || !type.tp_dictoffset ? base.tp_traverse : detail::TraverseDictionary;
        type.tp_clear = base.tp_clear;
    }
    if (type.tp_traverse) {
        type.tp_flags |= Py_TPFLAGS_HAVE_GC;
        type.tp_alloc = AllocateCollectable;
        type.tp_free = FreeCollectable;
    }
}

} // namespace

void detail::RaiseWrongType(const PyTypeObject *wanted, const char *error) {
    if (error) Raise(PyExc_TypeError, "%s", error);
    Raise(PyExc_TypeError, "a %s is required!", wanted ? wanted->tp_name : "registered type");
}

void detail::RaiseUnregistered() { Raise(PyExc_RuntimeError, "The module of this script type has not been made"); }

void detail::RaiseReleased(const PyTypeObject *type) {
    Raise(PyExc_RuntimeError, "This %s object has been released!", type ? type->tp_name : "script");
}

void detail::RequireValue(PyObject *value) {
    if (!value) Raise(PyExc_ValueError, "cannot be null!");
}

bool detail::RefuseKeywords(PyObject *self, PyObject *keywords) {
    if (!keywords || PyDict_Size(keywords) == 0) return false;
    PyErr_Format(PyExc_TypeError, "%s() takes no keyword arguments", Py_TYPE(self)->tp_name);
    return true;
}

namespace {

// An object without references, and the function that destroys it.
struct DroppedObject {
    PyObject *object;
    void (*end)(PyObject *);
};
auto &droppedObjects = *new std::vector<DroppedObject>; // under the interpreter's lock

} // namespace

void detail::EndOnMainThread(PyObject *self, void (*end)(PyObject *)) {
    if (IsMainThread()) return end(self);
    // Keep a script's class alive, because the interpreter releases it as soon as this returns.
    if (Py_TYPE(self)->tp_flags & Py_TPFLAGS_HEAPTYPE) Py_INCREF(Py_TYPE(self));
    droppedObjects.push_back({self, end});
}

void EndDroppedObjects() {
    const ScriptCall call; // destroying objects may run scripts
    // Objects that threads drop during this loop wait for the next call. Otherwise a busy thread could hold up the
    // frame.
    for (const auto &[object, end] : std::exchange(droppedObjects, {})) {
        PyTypeObject *type = Py_TYPE(object);
        end(object);
        if (type->tp_flags & Py_TPFLAGS_HEAPTYPE) Py_DECREF(type);
    }
}

static void DeallocNow(PyObject *self, void (*end)(PyObject *), bool isPlain) {
    if (Py_TYPE(self)->tp_weaklistoffset) PyObject_ClearWeakRefs(self);
    if (PyObject **dictionary = FindDictionary(self)) Py_CLEAR(*dictionary);
    isPlain ? end(self) : detail::EndOnMainThread(self, end);
}

void detail::Dealloc(PyObject *self, void (*end)(PyObject *), bool isPlain) {
    if (!PyType_IS_GC(Py_TYPE(self))) return DeallocNow(self, end, isPlain);
    PyObject_GC_UnTrack(self);
    // Delays the destruction of deeply nested containers, which could otherwise overflow the stack.
    Py_TRASHCAN_SAFE_BEGIN(self);
    DeallocNow(self, end, isPlain);
    Py_TRASHCAN_SAFE_END(self);
}

int detail::TraverseDictionary(PyObject *self, visitproc visit, void *argument) {
    PyObject **dictionary = FindDictionary(self);
    return dictionary && *dictionary ? visit(*dictionary, argument) : 0;
}

void detail::FillType(PyTypeObject &type, const TypeLayout &layout) {
    type.tp_name = layout.name;
    type.tp_doc = ToGbk(layout.doc);
    // Py_TPFLAGS_HAVE_VERSION_TAG lets the interpreter remember where it has found a member, instead of searching every
    // base each time. Code that changes the dictionary of a finished type must call PyType_Modified.
    type.tp_flags |=
        Py_TPFLAGS_DEFAULT | Py_TPFLAGS_HAVE_VERSION_TAG | (layout.isSubclassable ? Py_TPFLAGS_BASETYPE : 0);
    std::vector<PyMethodDef> methods(layout.methods.begin(), layout.methods.end());
    methods.push_back(kReduceMethod);
    type.tp_methods = KeepTable<PyMethodDef>(methods);
    type.tp_getset = KeepTable(layout.attributes);
    type.tp_init = layout.init;
    type.tp_repr = type.tp_str = layout.fixedText ? GetFixedText : layout.text;
    if (layout.finish) layout.finish(type);
}

PyTypeObject *detail::CreateType(const TypeLayout &layout, PyTypeObject slots) {
    AddOptions(slots, layout);
    FillType(slots, layout);
    const newfunc make = slots.tp_new;
    if (layout.refusal.exception) slots.tp_new = RefuseNew;
    PyTypeObject *type = g_hostHooks.keepType ? g_hostHooks.keepType(slots) : KeepTable<PyTypeObject>({&slots, 1});
    if (PyType_Ready(type) != 0) return nullptr;
    types[type->tp_name] = {type, make, layout.refusal, layout.fixedText};
    if (layout.parts.get) AddValueType(type, make, layout.parts);
    return type;
}

PyTypeObject *FindType(const char *name) {
    auto found = types.find(name);
    return found == types.end() ? nullptr : found->second.type;
}

const PyTypeObject *GetOwnType(const PyTypeObject *type) {
    while (type->tp_flags & Py_TPFLAGS_HEAPTYPE) type = type->tp_base;
    return type;
}

PyObject *NewObject(const char *typeName) {
    auto found = types.find(typeName);
    if (found == types.end()) return PyErr_Format(PyExc_RuntimeError, "There is no type %s", typeName);
    return found->second.make(found->second.type, nullptr, nullptr);
}

} // namespace kivo::python
