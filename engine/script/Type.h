#pragma once

#include "engine/script/Copying.h"
#include "engine/script/Members.h"
#include "engine/script/Slots.h"
#include "engine/script/Visitor.h"

#include <span>
#include <vector>

// Creates script types for C++ values (docs/bindings.md). A type needs a table of methods, a table of attributes
// (Members.h) and one record:
//
//     RegisterType<Vector3>({.name = "math3d.vector", .doc = "vector(x, y, z)", .methods = kMethods,
//                            .attributes = kAttributes, .init = Init<Construct>, .text = Repr<ToText>});
//
// Each script object holds a T, which is created by its default constructor and destroyed with the object. A type that
// stands for an engine object holds a smart pointer (Counted.h, WeakWrapper.h); its tables can then contain member
// functions of the engine class. If a T holds script objects, it reports them in VisitScripts (Visitor.h). The T is
// destroyed on the main thread, whichever thread drops the object, unless its destructor is trivial.
namespace kivo::python {

// The exception for scripts that try to create an object which only the engine can create.
struct Refusal {
    PyObject *const *exception = nullptr;
    const char *text = nullptr;
};

class Wrapper;

namespace detail {

// One table, or several in braces for types whose members are defined in several files.
template <class Row, class Entry>
struct Tables {
    Tables() = default;
    template <size_t count>
    Tables(const Row (&table)[count]) : Tables({std::span<const Row>(table)}) {}
    Tables(std::span<const Row> table) : Tables({table}) {}
    Tables(std::initializer_list<std::span<const Row>> tables) {
        for (std::span<const Row> table : tables)
            for (const Entry &entry : table) entries.push_back(entry);
    }

    std::vector<Entry> entries;
};

template <class T>
struct InitOf {
    InitOf() = default;
    InitOf(initproc own) : entry(own) {}
    template <auto function, Literal... names>
    InitOf(InitRow<function, names...>) : entry(InitEntry<T, function, names...>) {}

    initproc entry = nullptr;
};

template <class T>
struct TextOf {
    TextOf() = default;
    TextOf(const char *text) : fixed(text) {}
    template <auto function>
    TextOf(ReprRow<function>) : entry(SlotEntry<T, function>) {}

    const char *fixed = nullptr;
    reprfunc entry = nullptr;
};

} // namespace detail

template <class T>
struct TypeSpec {
    const char *name; // including the module's: "math3d.vector"
    const char *doc = nullptr;
    detail::Tables<MethodOf<T>, PyMethodDef> methods{};
    detail::Tables<AttributeOf<T>, PyGetSetDef> attributes{};
    detail::InitOf<T> init{};   // Init<...>; without one, scripts create objects with T's defaults
    Refusal refusal{};          // {&PyExc_TypeError, "..."}: scripts cannot create objects
    detail::TextOf<T> text{};   // result of str() and repr(): a text, or Repr<...>
    detail::PartsOf<T> parts{}; // Parts<...> for a plain value, which can then be copied and pickled
    bool isSubclassable = true;
    // Derived types inherit these two.
    bool hasWeakReferences = false;
    bool hasDictionary = false;                   // for attributes that scripts add
    void (*finish)(PyTypeObject &type) = nullptr; // sets other slots of the type before PyType_Ready
};

// Both take a type's name ("math3d.vector"). FindType returns null if there is no such type. NewObject creates an
// object with the type's default values, or returns null with an error set.
PyTypeObject *FindType(const char *name);
PyObject *NewObject(const char *typeName);
// Returns the engine type from which a script's class derives. An engine type is returned unchanged.
const PyTypeObject *GetOwnType(const PyTypeObject *type);

namespace detail {

// A TypeSpec without its T.
struct TypeLayout {
    const char *name, *doc;
    std::span<const PyMethodDef> methods;
    std::span<const PyGetSetDef> attributes;
    initproc init;
    Refusal refusal;
    const char *fixedText;
    reprfunc text;
    bool isSubclassable, hasWeakReferences, hasDictionary;
    void (*finish)(PyTypeObject &type);
    PartsEntries parts;
};
template <class T>
TypeLayout GetLayout(const TypeSpec<T> &spec) {
    return {spec.name,          spec.doc,        spec.methods.entries, spec.attributes.entries, spec.init.entry,
            spec.refusal,       spec.text.fixed, spec.text.entry,      spec.isSubclassable,     spec.hasWeakReferences,
            spec.hasDictionary, spec.finish,     spec.parts.entries};
}

void FillType(PyTypeObject &type, const TypeLayout &layout);
PyTypeObject *CreateType(const TypeLayout &layout, PyTypeObject slots);

// Calls `end` with the object: immediately on the main thread, otherwise later in EndDroppedObjects (Host.h).
void EndOnMainThread(PyObject *self, void (*end)(PyObject *));
// Clears the object's weak references and attributes, then calls `end`. Plain values can be destroyed on any thread.
void Dealloc(PyObject *self, void (*end)(PyObject *), bool isPlain);
int TraverseDictionary(PyObject *self, visitproc visit, void *argument);

template <class T>
void EndObject(PyObject *self) {
    const freefunc free = Py_TYPE(self)->tp_free;
    Instance<T>::Of(self).~T();
    free(self);
}
template <class T>
void DeallocEntry(PyObject *self) {
    Dealloc(self, EndObject<T>, std::is_trivially_destructible_v<T>);
}

// Visits the T and the dictionary, but does not call the base type: the base's value is part of the T, so its
// references are visited with those of the T.
template <HoldsScripts T>
int TraverseEntry(PyObject *self, visitproc visit, void *argument) {
    if (const int result = TraverseDictionary(self, visit, argument)) return result;
    Visitor visitor(visit, argument);
    Instance<T>::Of(self).VisitScripts(visitor);
    return visitor.GetResult();
}
template <HoldsScripts T>
int ClearEntry(PyObject *self) {
    Visitor visitor;
    Instance<T>::Of(self).VisitScripts(visitor);
    return 0;
}

// The slots that all types for a T have in common.
template <class T>
PyTypeObject MakeSlots() {
    PyTypeObject slots{PyObject_HEAD_INIT(nullptr)};
    slots.tp_basicsize = sizeof(PyObject) + sizeof(T);
    slots.tp_new = NewEntry<T>;
    slots.tp_dealloc = DeallocEntry<T>;
    using Visited = std::conditional_t<std::is_base_of_v<Wrapper, T>, Wrapper, T>; // its VisitScripts is virtual
    if constexpr (HoldsScripts<Visited>) {
        slots.tp_traverse = TraverseEntry<Visited>;
        slots.tp_clear = ClearEntry<Visited>;
    }
    return slots;
}

// Whether a T and its Base have the same address.
template <class T, class Base>
consteval bool BeginsWith() {
    if constexpr (std::is_convertible_v<T *, Base *>) {
        union Room {
            constexpr Room() : nothing() {}
            constexpr ~Room() {}
            char nothing;
            T value;
        } room;
        return static_cast<void *>(static_cast<Base *>(&room.value)) == static_cast<void *>(&room.value);
    }
    return false;
}

} // namespace detail

// Creates the type that holds a T. Call it only once. With a Base, the new type derives from the type that holds the
// Base, which must be registered first. Null with the interpreter's error set if that fails.
template <class T, class Base = void>
PyTypeObject *RegisterType(const TypeSpec<T> &spec) {
    static_assert(alignof(T) <= 8, "The interpreter's objects lie at multiples of 8; hold a pointer instead");
    if constexpr (std::is_base_of_v<Wrapper, T>)
        static_assert(detail::BeginsWith<T, Wrapper>(), "A WeakWrapper is the first base of its value");
    PyTypeObject slots = detail::MakeSlots<T>();
    if constexpr (!std::is_void_v<Base>) {
        static_assert(detail::BeginsWith<T, Base>(),
                      "The base type's methods expect its value at the front of this one");
        slots.tp_base = g_type<Base>;
        if (!slots.tp_base) {
            PyErr_Format(PyExc_SystemError, "The base of %s is not registered", spec.name);
            return nullptr;
        }
    }
    return g_type<T> = detail::CreateType(detail::GetLayout(spec), slots);
}

// Creates another type whose objects hold a T, derived from `base`: T's own type, or one that was created here. For a
// family of classes that share one wrapper class.
template <class T>
PyTypeObject *DeriveType(PyTypeObject &base, const TypeSpec<T> &spec) {
    PyTypeObject slots = detail::MakeSlots<T>();
    slots.tp_base = &base;
    return detail::CreateType(detail::GetLayout(spec), slots);
}

} // namespace kivo::python
