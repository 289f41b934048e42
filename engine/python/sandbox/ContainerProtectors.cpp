/*
 * Makes chosen lists and dictionaries read-only by replacing the changing operations of the
 * built-in types. The first protector of each kind patches its type; each protector then registers
 * the address of its object in s_guarded, and takes it out when it is destroyed. A patched
 * operation tests one bit and, on a hit, the exact set, before it runs the real function or fails
 * with an exception. The protectors override no step of Enter or Exit, so the protection follows
 * their lifetime and not the state of the sandbox.
 */
#include "engine/python/sandbox/ContainerProtectors.h"

#include "engine/script/Literal.h"

#include <bitset>
#include <set>

namespace kivo::python {

namespace {

// Hot path: every change of any list or dictionary checks this.
class GuardedObjects {
public:
    void Add(PyObject *object) {
        objects_.insert(object);
        mayHold_[Bit(object)] = true;
    }
    void Remove(PyObject *object) {
        objects_.erase(object);
        // Several objects can share a bit, so a single removal must not clear it. A bit that stays
        // set only costs the exact lookup in Refuses.
        if (objects_.empty()) mayHold_.reset();
    }
    // Can be true for an object that is not guarded, but is never false for one that is.
    bool MayHold(PyObject *object) const { return mayHold_[Bit(object)]; }
    // Whether the object must not be changed. If so, sets an exception.
    [[gnu::noinline]] bool Refuses(PyObject *object) const {
        if (g_sandboxSwitches.isPrivileged || !objects_.contains(object)) return false;
        PyErr_Format(PyExc_RuntimeError, PyList_Check(object) ? "List '%s' is read-only!" : "Dict '%s' is read-only!",
                     "<TODO>");
        return true;
    }

private:
    static constexpr size_t kBits = 1 << 16;
    // With a PyObject of 16 bytes, address 0x100010 gives 0x10001 and then bit 1, the same as
    // address 0x10. Objects that are 1 MiB apart share a bit.
    static size_t Bit(PyObject *object) { return reinterpret_cast<uintptr_t>(object) / sizeof(PyObject) % kBits; }

    std::bitset<kBits> mayHold_;
    std::set<PyObject *> objects_;
};
GuardedObjects s_guarded;

// Replaces one operation of a type. `name` separates operations that have the same signature.
template <Literal name, class Result, class... Parameters>
struct Guard {
    // There is one pointer for each instantiation. Two operations with the same name and signature
    // would overwrite each other's real function.
    static inline Result (*real)(PyObject *, Parameters...);

    static Result Call(PyObject *self, Parameters... parameters) {
        if (!s_guarded.MayHold(self)) [[likely]]
            return real(self, parameters...);
        return CheckAndCall(self, parameters...);
    }
    [[gnu::noinline]] static Result CheckAndCall(PyObject *self, Parameters... parameters) {
        if (!s_guarded.Refuses(self)) return real(self, parameters...);
        // Refuses has set the exception, so only the error value is left to choose: null for an
        // object, -1 for an int.
        if constexpr (std::is_pointer_v<Result>)
            return nullptr;
        else
            return -1;
    }
};

template <Literal name, class Result, class... Parameters>
void GuardSlot(PyTypeObject &type, Result (*&slot)(PyObject *, Parameters...)) {
    using Own = Guard<name, Result, Parameters...>;
    // This must run once for each slot. A second run would store Call as its own real function,
    // and it would call itself without end.
    Own::real = std::exchange(slot, Own::Call);
    // Methods like `__setitem__` have their own pointers to the same function.
    PyObject *entry;
    // Does not stop at the first match, because `__setitem__` and `__delitem__` can wrap the same
    // function. Only the wrappers change and not the dictionary, so the iteration stays valid.
    for (Py_ssize_t position = 0; PyDict_Next(type.tp_dict, &position, nullptr, &entry);) {
        auto *wrapper = reinterpret_cast<PyWrapperDescrObject *>(entry);
        if (Py_TYPE(entry) == &PyWrapperDescr_Type && wrapper->d_wrapped == reinterpret_cast<void *>(Own::real))
            wrapper->d_wrapped = reinterpret_cast<void *>(Own::Call);
    }
}

template <Literal name, class... Parameters>
void GuardMethod(PyMethodDef &method) {
    using Own = Guard<name, PyObject *, Parameters...>;
    Own::real = reinterpret_cast<decltype(Own::real)>(reinterpret_cast<void (*)()>(method.ml_meth));
    method.ml_meth = reinterpret_cast<PyCFunction>(reinterpret_cast<void (*)()>(Own::Call));
}

// A name is "type.method".
template <Literal... names>
void GuardMethods(PyTypeObject &type) {
    // Method descriptors and bound methods point to these entries, so changing them in place also
    // reaches a method that a script has already fetched.
    for (PyMethodDef *method = type.tp_methods; method->ml_name; ++method) {
        const std::string name = std::string(type.tp_name) + "." + method->ml_name;
        const bool takesKeywords = method->ml_flags & METH_KEYWORDS;
        ((name != names.text ? void()
          : takesKeywords    ? GuardMethod<names, PyObject *, PyObject *>(*method)
                             : GuardMethod<names, PyObject *>(*method)),
         ...);
    }
    PyType_Modified(&type);
}

// `del` uses the assignment slots with a null value, so it needs no guard of its own.
bool PatchLists() {
    PyTypeObject &type = PyList_Type;
    GuardSlot<"list item">(type, type.tp_as_sequence->sq_ass_item);
    GuardSlot<"list slice">(type, type.tp_as_sequence->sq_ass_slice);
    GuardSlot<"list []">(type, type.tp_as_mapping->mp_ass_subscript);
    GuardSlot<"list +=">(type, type.tp_as_sequence->sq_inplace_concat);
    GuardSlot<"list *=">(type, type.tp_as_sequence->sq_inplace_repeat);
    GuardMethods<"list.append", "list.insert", "list.extend", "list.pop", "list.remove", "list.reverse", "list.sort">(
        type);
    return true;
}

bool PatchDictionaries() {
    PyTypeObject &type = PyDict_Type;
    GuardSlot<"dict []">(type, type.tp_as_mapping->mp_ass_subscript);
    GuardMethods<"dict.setdefault", "dict.pop", "dict.popitem", "dict.update", "dict.clear">(type);
    return true;
}

} // namespace

ListProtector::ListProtector(PyObject *list, std::string name) : BaseRecord(list, std::move(name)) {
    [[maybe_unused]] static const bool isPatched = PatchLists();
    s_guarded.Add(list);
}

// The base class still holds the list here, so no other object can have its address yet.
ListProtector::~ListProtector() { s_guarded.Remove(owner_.Get()); }

DictProtector::DictProtector(PyObject *dictionary, std::string name) : BaseRecord(dictionary, std::move(name)) {
    [[maybe_unused]] static const bool isPatched = PatchDictionaries();
    s_guarded.Add(dictionary);
}

DictProtector::~DictProtector() { s_guarded.Remove(owner_.Get()); }

} // namespace kivo::python
