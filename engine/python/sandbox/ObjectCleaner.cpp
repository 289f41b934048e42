#include "engine/python/sandbox/ObjectCleaner.h"

#include "engine/common/log/LogPrint.h"

#include <algorithm>
#include <array>
#include <vector>

namespace kivo::python {

using common::LogLevel;
using common::LogPrint;

namespace {

std::map<PyTypeObject *, ObjectCleaner *> s_cleaners; // the first cleaner of each class

// Hooks for one kind of slot. The function in a slot gets the object, but not the class for which it was called, and
// the function of a subclass calls that of its base with the same object. So if both classes were watched, a common
// hook would call itself. Therefore each hook permanently stands for one real function. It stays valid wherever the
// interpreter copies it, such as to a new subclass that outlives the cleaner. All classes that are written in script
// share one real function.
template <class Slot, template <size_t> class Hook>
class SlotHooks {
public:
    static constexpr size_t kCount = 128;
    static inline std::array<Slot, kCount> real{};

    // False if no hook is left.
    static bool Install(Slot &slot) {
        if (!slot || IndexIn(kHooks, slot) < kCount) return true;
        const size_t index = std::min(IndexIn(real, slot), IndexIn(real, nullptr));
        if (index == kCount) return false;
        real[index] = std::exchange(slot, kHooks[index]);
        return true;
    }
    static void Remove(Slot &slot) {
        if (const size_t index = IndexIn(kHooks, slot); index < kCount) slot = real[index];
    }

private:
    static size_t IndexIn(const std::array<Slot, kCount> &slots, Slot slot) {
        return size_t(std::ranges::find(slots, slot) - slots.begin());
    }
    static constexpr auto kHooks = []<size_t... indices>(std::index_sequence<indices...>) {
        return std::array<Slot, kCount>{Hook<indices>::Call...};
    }
    (std::make_index_sequence<kCount>());
};

template <size_t index>
struct InitHook {
    static int Call(PyObject *self, PyObject *arguments, PyObject *keywords);
};
template <size_t index>
struct DeallocHook {
    static void Call(PyObject *self);
};
using InitHooks = SlotHooks<initproc, InitHook>;
using DeallocHooks = SlotHooks<destructor, DeallocHook>;

template <size_t index>
int InitHook<index>::Call(PyObject *self, PyObject *arguments, PyObject *keywords) {
    const int result = InitHooks::real[index](self, arguments, keywords);
    if (result == 0) ObjectCleaner::AddObject(self);
    return result;
}

template <size_t index>
void DeallocHook<index>::Call(PyObject *self) {
    ObjectCleaner::RemoveObject(self);
    DeallocHooks::real[index](self);
}

// The method `__init__` of a native class, which subclasses call, has its own pointer to the function.
template <class Change>
void ChangeInitWrapper(PyTypeObject &type, Change change) {
    PyObject *entry = PyDict_GetItemString(type.tp_dict, "__init__");
    if (entry && Py_TYPE(entry) == &PyWrapperDescr_Type) {
        void *&wrapped = reinterpret_cast<PyWrapperDescrObject *>(entry)->d_wrapped;
        auto function = reinterpret_cast<initproc>(wrapped);
        change(function);
        wrapped = reinterpret_cast<void *>(function);
    }
    PyType_Modified(&type);
}

// A class that is written in script looks up its own slot again while it frees an object, and would find the hook for
// ever.
bool NeedsDeallocHook(PyTypeObject &type) {
    return !PyType_SUPPORTS_WEAKREFS(&type) && !PyType_HasFeature(&type, Py_TPFLAGS_HEAPTYPE);
}

Ref WatchWeakly(PyObject *object) {
    static PyMethodDef onEnd = {"on_end",
                                [](PyObject *address, PyObject *) {
                                    ObjectCleaner::RemoveObject(static_cast<PyObject *>(PyLong_AsVoidPtr(address)));
                                    Py_RETURN_NONE;
                                },
                                METH_O};
    const Ref address = Ref::Take(PyLong_FromVoidPtr(object));
    const Ref callback = Ref::Take(address ? PyCFunction_New(&onEnd, address.Get()) : nullptr);
    Ref reference = Ref::Take(callback ? PyWeakref_NewRef(object, callback.Get()) : nullptr);
    if (!reference) PyErr_Clear();
    return reference;
}

} // namespace

ObjectCleaner::ObjectCleaner(PyTypeObject &type)
    : BaseRecord(reinterpret_cast<PyObject *>(&type), type.tp_name), type_(type) {
    s_cleaners.try_emplace(&type, this);
}

ObjectCleaner::~ObjectCleaner() { s_cleaners.erase(&type_); }

bool ObjectCleaner::Lookup() {
    isWatching_ =
        InitHooks::Install(type_.tp_init) && (!NeedsDeallocHook(type_) || DeallocHooks::Install(type_.tp_dealloc));
    ChangeInitWrapper(type_, InitHooks::Install);
    if (isWatching_) return true;
    RestoreSlots();
    PyErr_SetString(PyExc_RuntimeError, "The sandbox watches too many native classes");
    return false;
}

void ObjectCleaner::RestoreSlots() {
    isWatching_ = false;
    InitHooks::Remove(type_.tp_init);
    DeallocHooks::Remove(type_.tp_dealloc);
    ChangeInitWrapper(type_, InitHooks::Remove);
}

bool ObjectCleaner::Unhook() {
    // Only the first cleaner of a class tracks its objects. A second one leaves the slots alone.
    const auto first = s_cleaners.find(&type_);
    if (first == s_cleaners.end() || first->second == this) RestoreSlots();
    std::map<size_t, Ref> remaining;
    for (const auto &[object, tracked] : tracked_)
        if (Py_REFCNT(object) > (tracked.watch.Get() == object ? 1 : 0))
            remaining.emplace(tracked.number, Ref::Share(object));
    std::exchange(tracked_, {}).clear();
    LogPrint(LogLevel::Trace, "OnExit [%s]. remain %d objects", name_.c_str(), int(remaining.size()));
    char destroy[] = "destroy";
    for (auto &[number, object] : remaining) {
        const bool isWanted = Py_REFCNT(object.Get()) > 1; // an earlier `destroy` may have released it
        if (isWanted && !Ref::Take(PyObject_CallMethod(object.Get(), destroy, nullptr))) PyErr_Clear();
        object = {};
    }
    return true;
}

void ObjectCleaner::Track(PyObject *object) {
    Ref watch;
    if (PyType_SUPPORTS_WEAKREFS(Py_TYPE(object))) watch = WatchWeakly(object);
    if (!watch && !(Py_TYPE(object) == &type_ && NeedsDeallocHook(type_))) watch = Ref::Share(object);
    // Creating the reference may start a garbage collection, which runs scripts. So check again.
    if (isWatching_ && tracked_.try_emplace(object, Tracked{std::move(watch), count_++}).second)
        LogPrint(LogLevel::Trace, "AddObject [%s]", name_.c_str());
}

void ObjectCleaner::AddObject(PyObject *object) {
    if (!g_sandboxSwitches.tracksObjects) return;
    const PyObject *classes = Py_TYPE(object)->tp_mro; // begins with the object's own class
    for (Py_ssize_t i = 0; i < PyTuple_GET_SIZE(classes); ++i) {
        const auto found = s_cleaners.find(reinterpret_cast<PyTypeObject *>(PyTuple_GET_ITEM(classes, i)));
        if (found == s_cleaners.end() || !found->second->isWatching_) continue;
        return std::static_pointer_cast<ObjectCleaner>(found->second->shared_from_this())->Track(object);
    }
}

void ObjectCleaner::RemoveObject(PyObject *object) {
    for (const auto &[type, cleaner] : s_cleaners)
        if (cleaner->tracked_.erase(object) && g_sandboxSwitches.tracksObjects)
            LogPrint(LogLevel::Trace, "RemoveObject [%s]", cleaner->name_.c_str());
}

} // namespace kivo::python
