#pragma once

#include "engine/script/Containers.h"
#include "engine/script/Exact.h"
#include "uikit/base/Ref.h"
#include "uikit/base/RefPtr.h"
#include "uikit/base/WalkList.h"

// The kit's reference-counted objects in scripts. Each object has at most one wrapper. Neither of them keeps the other
// alive: the one that is destroyed first clears the other's pointer. Main thread only, under the interpreter's lock.
namespace kivo::zidaruz {

template <class T>
concept Counted = std::is_base_of_v<cocos2d::Ref, T>;

// The script type of a C++ class.
struct ScriptClass {
    PyTypeObject *type = nullptr; // null: the class is not bound
    const char *prefix = "";      // of its methods in error messages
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
    // Returns the object of a wrapper of T's type or a derived type. Null if the object is gone, or for anything else.
    template <Counted T>
    static T *Unwrap(PyObject *wrapper) {
        return static_cast<T *>(Unwrap(wrapper, g_class<T>.type));
    }
    // Returns the object's wrapper, or creates one. That has the type of the object's actual class, or, if the class is
    // not bound, the declared type. None for null.
    static python::Ref Wrap(const cocos2d::Ref *object, PyTypeObject *declared);
    // Objects of exactly this class get this type.
    static void Register(const std::type_info &kitClass, PyTypeObject *type);

    // Null if the object is gone.
    cocos2d::Ref *Get() const { return object_; }
    void Detach() {
        if (object_) std::exchange(object_, nullptr)->_scriptWrapper = nullptr;
    }

private:
    static cocos2d::Ref *Unwrap(PyObject *wrapper, PyTypeObject *type);

    cocos2d::Ref *object_ = nullptr;
};

// For a bound function that returns an object together with a reference. The reference counts as a `retain` of the
// script.
void TransferToScript(cocos2d::Ref *object);

} // namespace kivo::zidaruz

namespace kivo::python {

// An existing object, never None. It is kept alive during the call, because script code may release it.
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

// Keeps the items alive first, because creating a list may start a garbage collection, which can run any script.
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
