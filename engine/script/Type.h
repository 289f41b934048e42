#pragma once

#include "engine/script/Copying.h"
#include "engine/script/Members.h"
#include "engine/script/Slots.h"
#include "engine/script/Visitor.h"

#include <span>
#include <vector>

// Script types over C++ values (docs/bindings.md). One table each for methods and attributes (Members.h), one record
// for the type:
//
//     RegisterType<Vector3>({.name = "math3d.vector", .doc = "vector(x, y, z)", .methods = kMethods,
//                            .attributes = kAttributes, .init = Init<Construct>, .text = Repr<ToText>});
//
// Each script object holds a T, made by its default constructor and destroyed with the object. A type that stands for
// an engine object holds a pointer with the right release (Counted.h, Mortal.h); the engine class's own operations then
// go into the tables as they are. What a T holds of scripts, it tells in VisitScripts (Visitor.h). It ends on the main
// thread, whoever drops the object.
namespace kivo::python {

// The exception for scripts that try to make an object which only the engine makes.
struct Refusal {
    PyObject *const *exception = nullptr;
    const char *text = nullptr;
};

class Wrapper;

namespace detail {

// One table, or several in braces: a large type has one for each of its files.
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
    const char *name; // with the module's: "math3d.vector"
    const char *doc = nullptr;
    detail::Tables<MethodOf<T>, PyMethodDef> methods{};
    detail::Tables<AttributeOf<T>, PyGetSetDef> attributes{};
    detail::InitOf<T> init{};   // Init<...>; without one scripts make objects with T's defaults
    Refusal refusal{};          // {&PyExc_TypeError, "..."}: they make none
    detail::TextOf<T> text{};   // what str() and repr() give: a text, or Repr<...>
    detail::PartsOf<T> parts{}; // Parts<...> of a plain value, which copy and pickle take whole; others refuse
    bool isSubclassable = true;
    // Derived types inherit these two.
    bool hasWeakReferences = false;
    bool hasDictionary = false;                   // for attributes of the scripts' own
    void (*finish)(PyTypeObject &type) = nullptr; // sets any other slot of the type before it is readied
};

// By a type's name ("math3d.vector"): the type, or null; a new object with the type's defaults, or null with an error.
PyTypeObject *FindType(const char *name);
PyObject *NewObject(const char *typeName);
// The type itself, or that of ours which a script's class stems from.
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

// Calls `end` with the object at once, or, on another thread, leaves that to EndDroppedObjects (Host.h).
void EndOnMainThread(PyObject *self, void (*end)(PyObject *));
// What every object has beside its value. A plain value can end on any thread.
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

// Down to the dictionary. A base's value is a part of the T, so its references are visited with the T's.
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

// What all types over a T have in common.
template <class T>
PyTypeObject MakeSlots() {
    PyTypeObject slots{PyObject_HEAD_INIT(nullptr)};
    slots.tp_basicsize = sizeof(PyObject) + sizeof(T);
    slots.tp_new = NewEntry<T>;
    slots.tp_dealloc = DeallocEntry<T>;
    using Visited = std::conditional_t<std::is_base_of_v<Wrapper, T>, Wrapper, T>; // theirs is virtual
    if constexpr (HoldsScripts<Visited>) {
        slots.tp_traverse = TraverseEntry<Visited>;
        slots.tp_clear = ClearEntry<Visited>;
    }
    return slots;
}

// Whether the Base of a T lies at its very address.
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

// Makes the type, once; with a Base it derives from the type that holds that, which is registered before it. Null, with
// the interpreter's error set, when the interpreter refuses it.
template <class T, class Base = void>
PyTypeObject *RegisterType(const TypeSpec<T> &spec) {
    static_assert(alignof(T) <= 8, "The interpreter's objects lie at multiples of 8; hold a pointer instead");
    if constexpr (std::is_base_of_v<Wrapper, T>)
        static_assert(detail::BeginsWith<T, Wrapper>(), "A Mortal is the first base of its value");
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

// One more type whose objects hold a T, below `base`: T's own type or one that was made here. For a family of classes
// that one wrapper serves.
template <class T>
PyTypeObject *DeriveType(PyTypeObject &base, const TypeSpec<T> &spec) {
    PyTypeObject slots = detail::MakeSlots<T>();
    slots.tp_base = &base;
    return detail::CreateType(detail::GetLayout(spec), slots);
}

} // namespace kivo::python
