#pragma once

#include "engine/script/Containers.h"
#include "engine/script/Exact.h"
#include "uikit/base/Ref.h"
#include "uikit/base/RefPtr.h"
#include "uikit/base/WalkList.h"

// The kit's counted objects in scripts. Each has at most one wrapper, and neither keeps the other alive: whichever goes
// first clears the other's pointer. Main thread, under the interpreter's lock.
namespace kivo::zidaruz {

template <class T>
concept Counted = std::is_base_of_v<cocos2d::Ref, T>;

// What scripts know of a C++ class.
struct ScriptClass {
    PyTypeObject *type = nullptr; // null: it is not bound
    const char *prefix = "";      // of its methods' names in errors
};
template <class T>
inline constinit ScriptClass g_class;

// The value in every wrapper, whatever its class.
class KitObject {
public:
    KitObject() = default;
    KitObject(const KitObject &) = delete;
    KitObject &operator=(const KitObject &) = delete;
    ~KitObject() { Detach(); }

    static KitObject &Of(PyObject *wrapper) { return python::Instance<KitObject>::Of(wrapper); }
    // The object behind a wrapper of T's type or one below it. Null for a dead one, and for anything else.
    template <Counted T>
    static T *Unwrap(PyObject *wrapper) {
        return static_cast<T *>(Unwrap(wrapper, g_class<T>.type));
    }
    // The object's wrapper. A new one has the type of the object's own class, or else the declared one. None for null.
    static python::Ref Wrap(const cocos2d::Ref *object, PyTypeObject *declared);
    // Objects of exactly this class get this type.
    static void Register(const std::type_info &kitClass, PyTypeObject *type);

    // Null when it is dead.
    cocos2d::Ref *Get() const { return object_; }
    void Detach() {
        if (object_) std::exchange(object_, nullptr)->_scriptWrapper = nullptr;
    }

private:
    static cocos2d::Ref *Unwrap(PyObject *wrapper, PyTypeObject *type);

    cocos2d::Ref *object_ = nullptr;
};

// For a bound function that answers an object with a reference for its caller: that counts as a `retain` of theirs.
void HandOver(cocos2d::Ref *object);

} // namespace kivo::zidaruz

namespace kivo::python {

// A living object, never None. It is held for the call, in which script code may let go of it.
template <zidaruz::Counted T>
struct Exact<T *> {
    using Class = std::remove_const_t<T>;
    bool Take(PyObject *object) { return bool(value = zidaruz::KitObject::Unwrap<Class>(object)); }
    T *Get() const { return value; }

    cocos2d::RefPtr<Class> value;
};
// Any object that may be kept: an event may not.
template <>
struct Exact<cocos2d::Ref *> {
    bool Take(PyObject *object);
    cocos2d::Ref *Get() const { return value; }

    cocos2d::RefPtr<cocos2d::Ref> value;
};

template <zidaruz::Counted T>
struct Value<T> {
    static PyObject *Make(const T &object) {
        return zidaruz::KitObject::Wrap(&object, zidaruz::g_class<T>.type).Release();
    }
};
template <class T>
struct Value<cocos2d::RefPtr<T>> : Value<T *> {};

// Making a list may start the collector of cycles, and so run any script: the items are held first.
template <zidaruz::Counted T>
struct Value<std::vector<T *>> {
    template <class Range>
    static PyObject *Make(const Range &items) {
        return ListOf(std::vector<cocos2d::RefPtr<T>>(items.begin(), items.end())).Release();
    }
};
template <class T>
struct Value<cocos2d::WalkList<T>> : Value<std::vector<T *>> {};

} // namespace kivo::python
