#pragma once

#include "engine/script/Counted.h"
#include "engine/script/Type.h"

#include <optional>

// Base class of engine objects that are script objects themselves, with the interpreter's header as a base. Once
// scripts have seen such an object, its references decide when it is deleted.
//
//     class Animator : public SkeletalAnim, public PyObjectPlus {
//     public:
//         Animator() : PyObjectPlus(&g_objectType<Animator>, Link::Later) {}
//
//     constexpr Methods<Animator> kMethods = {
//         ObjectMethod<&Animator::CreateNode, "CreateNode(std::string)">(),
//     };
//     constexpr Attributes<Animator> kAttributes = {
//         ObjectProperty<&Animator::GetSpeed, &Animator::SetSpeed>("speed"),
//     };
//     RegisterObjectType<Animator>({.name = "Animator", .methods = kMethods, .attributes = kAttributes});
//
// Everything here runs under the interpreter's lock.

namespace kivo::python::detail {
// The garbage collector expects its data right before the interpreter's header.
struct CollectorNotes {
    PyGC_Head notes{.gc = {nullptr, nullptr, _PyGC_REFS_UNTRACKED}};
};
} // namespace kivo::python::detail

// Scripts compare and hash these objects by identity, and cannot create them.
class PyObjectPlus : private kivo::python::detail::CollectorNotes, public PyObject {
public:
    struct Type : PyTypeObject {
        // Number of living objects that scripts have seen: 0 before the first one, -1 after the last one.
        int32_t instanceCount = 0;
    };
    static Type BaseType;

    enum class Link { Now, Later };
    explicit PyObjectPlus(Type *type, Link link = Link::Now);
    PyObjectPlus(const PyObjectPlus &) = delete;
    PyObjectPlus &operator=(const PyObjectPlus &) = delete;

    // Sets the object's type, and gives it one reference, which belongs to its creator. Further calls do nothing.
    void InitScriptObject();
    bool IsLinked() const { return isLinked_; }
    // Returns a new reference for a script.
    kivo::python::Ref Share();
    // For Counted. Also called after the interpreter has ended, when engine objects release each other.
    void AddRef() { Py_INCREF(this); }
    void Release() { Py_DECREF(this); }

    std::string ToString(const std::optional<std::string> &text = {}) const;

protected:
    ~PyObjectPlus() { ReleaseScriptObject(); }

private:
    void ReleaseScriptObject();

    PyObject *weakReferences_ = nullptr; // must be right behind the header
    Type *type_;
    bool isLinked_ = false;
};

namespace kivo::python {

// The script type of the engine class T.
template <class T>
inline PyObjectPlus::Type g_objectType{};

template <class T>
concept ScriptObject = std::is_base_of_v<PyObjectPlus, T>;

// Engine objects also hold each other by such references.
template <class T>
using ObjectRef = Counted<T>;

// For the creator of an object. Deletes the object if scripts have never seen it. Otherwise only releases the creator's
// reference.
struct ObjectDeleter {
    template <ScriptObject T>
    void operator()(T *object) const {
        if (object->IsLinked())
            object->Release();
        else
            delete object;
    }
};

namespace detail {

[[noreturn]] void RaiseWrongObject(const PyTypeObject &wanted, const char *label);
// Sets the error for a wrong number of arguments. `call` is the method as written in its table:
// "SetAnimationTree(IAnimationNode *, bool)". Always returns null.
PyObject *ReportArgumentCount(const char *call, int minCount);
int RefuseWrite(PyObject *self, PyObject *value, void *name);
void RegisterObjectType(PyObjectPlus::Type &type, const TypeLayout &layout);

template <class T>
void ObjectDeallocEntry(PyObject *self) {
    PyObject_GC_UnTrack(self);
    if (!g_interpreterEnded) PyObject_ClearWeakRefs(self);
    EndOnMainThread(self, [](PyObject *object) { delete static_cast<T *>(object); });
}

// A T that is read by Value<T>::Convert. `number` is the position of the argument, from 1 on, or 0 for an attribute.
template <class T, char number = 0>
struct Labelled;

// "CreateNode" of "CreateNode(std::string)".
template <Literal call>
inline constexpr Literal kMethodName = [] {
    Literal name = call;
    for (char &c : name.text)
        if (c == '(') c = '\0';
    return name;
}();

template <auto function, Literal call, class Parameters, class Indices>
struct ObjectMethodRow;
template <auto function, Literal call, class... A, size_t... index>
struct ObjectMethodRow<function, call, List<A...>, std::index_sequence<index...>> {
    template <class T>
    static PyObject *Entry(PyObject *self, PyObject *arguments) {
        constexpr int minCount = (0 + ... + !Optional<Value<A>>);
        const Py_ssize_t count = PyTuple_GET_SIZE(arguments);
        if (count < minCount || count > Py_ssize_t(sizeof...(A))) return ReportArgumentCount(call.text, minCount);
        using Read = Reading<true, void, Labelled<A, index + 1>...>;
        return Call<ReceiverOf<T, decltype(function)>, Read>(ToPointer(function), self, arguments, nullptr);
    }
    template <class T>
    consteval PyMethodDef For() const {
        return {kMethodName<call>.text, Entry<T>, METH_VARARGS, call.text};
    }
};

template <class... A>
std::index_sequence_for<A...> IndicesOf(List<A...>);

} // namespace detail

template <ScriptObject T>
struct Value<Counted<T>> {
    static constexpr char kFormat[] = "O";
    static PyObject *Make(const ObjectRef<T> &object) {
        return object ? object->Share().Release() : FromObject(nullptr);
    }
    static ObjectRef<T> Convert(PyObject *value, const char *label) {
        if (!PyObject_TypeCheck(value, &g_objectType<T>)) detail::RaiseWrongObject(g_objectType<T>, label);
        return ObjectRef<T>::Share(static_cast<T *>(value));
    }
};

template <class T, char number>
struct Value<detail::Labelled<T, number>> {
    static_assert(number <= 9);
    static constexpr bool kIsOptional = detail::Optional<Value<T>>;
    static constexpr char kDigit[] = {'0' + number, '\0'};
    static constexpr Literal kLabel{"() argument ", kDigit};
    static constexpr Literal kOptionalLabel{kLabel.text, " optionally"};

    static constexpr char kFormat[] = "O";
    struct Slot : detail::ObjectSlot<Value, T> {
        void Check(bool isGiven) {
            if (isGiven) this->value = Read(this->parsed, kIsOptional ? kOptionalLabel.text : kLabel.text);
        }
    };
    static T Read(PyObject *value, const char *label) { return Value<T>::Convert(value, label); }
};

// A method whose errors name it and its C++ types: "CreateNode() expects 1 argument of type std::string".
template <auto function, Literal call>
consteval auto ObjectMethod() {
    using Parameters = typename detail::Signature<decltype(function)>::Rest;
    return detail::ObjectMethodRow<function, call, Parameters, decltype(IndicesOf(Parameters()))>();
}

// `label` begins the message for a value that cannot be converted.
template <auto get, auto set>
consteval auto ObjectProperty(const char *name, const char *label = "") {
    using Own = decltype(FirstOf(typename detail::Signature<decltype(set)>::Rest()));
    return Property<get, set, detail::Labelled<Own>>(name, label);
}
template <auto get>
consteval auto ObjectReadOnly(const char *name) {
    return Property<get, detail::RefuseWrite>(name, name);
}

// Call before the first object of the class is linked, and after the call for its Base. The type always supports weak
// references.
template <ScriptObject T, class Base = PyObjectPlus>
void RegisterObjectType(const TypeSpec<T> &spec) {
    static_assert(std::is_base_of_v<Base, T>);
    PyObjectPlus::Type &type = g_objectType<T>;
    g_type<T> = &type;
    type.tp_basicsize = sizeof(T);
    type.tp_dealloc = detail::ObjectDeallocEntry<T>;
    if constexpr (HoldsScripts<T>) {
        type.tp_flags |= Py_TPFLAGS_HAVE_GC;
        type.tp_traverse = detail::TraverseEntry<T>;
        type.tp_clear = detail::ClearEntry<T>;
    }
    type.tp_base = std::is_same_v<Base, PyObjectPlus> ? &PyObjectPlus::BaseType : &g_objectType<Base>;
    detail::RegisterObjectType(type, detail::GetLayout(spec));
}

} // namespace kivo::python
