#pragma once

#include "engine/script/Conversions.h"
#include "engine/script/Counted.h"
#include "engine/script/Type.h"

#include <optional>

// Engine objects that are script objects themselves: the interpreter's header is a base of the class. From the moment
// on which scripts first see such an object, the references on it decide when it is deleted.
//
//     class Animator : public SkeletalAnim, public PyObjectPlus {
//     public:
//         Animator() : PyObjectPlus(&g_objectType<Animator>, Link::Later) {}
//
//     constexpr PyMethodDef kMethods[] = {
//         ObjectMethod<&Animator::CreateNode, "CreateNode(std::string)">(),
//     };
//     constexpr PyGetSetDef kAttributes[] = {
//         ObjectProperty<&Animator::GetSpeed, &Animator::SetSpeed>("speed"),
//     };
//     RegisterObjectType<Animator>({.name = "Animator", .methods = kMethods, .attributes = kAttributes});
//
// Everything here runs under the interpreter's lock.

// Scripts compare and hash these objects by identity, and never make one.
class PyObjectPlus : public PyObject {
public:
    struct Type : PyTypeObject {
        // Living objects that scripts have seen: 0 before the first, -1 after the last.
        int32_t instanceCount = 0;
    };
    static Type BaseType;

    enum class Link { Now, Later };
    explicit PyObjectPlus(Type *type, Link link = Link::Now);
    PyObjectPlus(const PyObjectPlus &) = delete;
    PyObjectPlus &operator=(const PyObjectPlus &) = delete;

    // Gives the object its type and the one reference that belongs to its maker. Later calls do nothing.
    void InitScriptObject();
    bool IsLinked() const { return isLinked_; }
    // A reference for a script.
    kivo::python::Ref Share();
    // For Counted; also after the interpreter's end, when engine objects still let go of each other.
    void AddRef() { Py_INCREF(this); }
    void Release() { Py_DECREF(this); }

    std::string ToString(const std::optional<std::string> &text = {}) const;

protected:
    ~PyObjectPlus() { ReleaseScriptObject(); }

private:
    void ReleaseScriptObject();

    PyObject *weakReferences_ = nullptr; // stands right behind the header
    Type *type_;
    bool isLinked_ = false;
};

namespace kivo::python {

// The script type of the engine class T.
template <class T>
inline PyObjectPlus::Type g_objectType{};

template <class T>
concept ScriptObject = std::is_base_of_v<PyObjectPlus, T>;

// Engine objects hold each other by these references, too.
template <class T>
using ObjectRef = Counted<T>;

// For the maker of an object that scripts may never have seen.
struct ObjectDeleter {
    template <ScriptObject T>
    void operator()(T *object) const {
        if (object->IsLinked())
            object->Release();
        else
            delete object;
    }
};

template <ScriptObject T>
struct Receiver<T> {
    static T &Get(PyObject *self, Use) { return *static_cast<T *>(self); }
};

template <ScriptObject T>
struct Value<Counted<T>> {
    static PyObject *Make(const ObjectRef<T> &object) {
        return object ? object->Share().Release() : FromObject(nullptr);
    }
};

namespace detail {

// A text as a template argument.
template <size_t size>
struct Literal {
    char text[size];
    consteval Literal(const char (&literal)[size]) {
        for (size_t i = 0; i < size; ++i) text[i] = literal[i];
    }
};

// "CreateNode" of "CreateNode(std::string)".
template <size_t size>
consteval Literal<size> CutAtBracket(Literal<size> call) {
    for (char &c : call.text)
        if (c == '(') c = '\0';
    return call;
}
template <Literal call>
inline constexpr Literal kMethodName = CutAtBracket(call);

inline int ReadArgument(PyObject *value, int32_t &out, const char *label) { return ToInt(value, out, label); }
inline int ReadArgument(PyObject *value, uint32_t &out, const char *label) { return ToUInt(value, out, label); }
inline int ReadArgument(PyObject *value, float &out, const char *label) { return ToFloat(value, out, label); }
inline int ReadArgument(PyObject *value, double &out, const char *label) { return ToDouble(value, out, label); }
inline int ReadArgument(PyObject *value, bool &out, const char *label) { return ToBool(value, out, label); }
inline int ReadArgument(PyObject *value, std::string &out, const char *label) { return ToString(value, out, label); }
inline int ReadArgument(PyObject *value, std::u16string &out, const char *label) {
    return ToWString(value, out, label);
}
inline int ReadArgument(PyObject *value, Ref &out, const char *) { return ToObject(value, out); }
template <class T, auto fallback>
int ReadArgument(PyObject *value, Opt<T, fallback> &out, const char *label) {
    return ReadArgument(value, out.value, label);
}
template <class T>
int ReadArgument(PyObject *value, std::optional<T> &out, const char *label) {
    return ReadArgument(value, out.emplace(), label);
}
int ReportWrongObject(const PyTypeObject &wanted, const char *label);
template <class T>
int ReadArgument(PyObject *value, ObjectRef<T> &out, const char *label) {
    if (!PyObject_TypeCheck(value, &g_objectType<T>)) return ReportWrongObject(g_objectType<T>, label);
    out = ObjectRef<T>::Share(static_cast<T *>(value));
    return 0;
}

template <class T>
inline constexpr bool kIsOptional = false;
template <class T, auto fallback>
inline constexpr bool kIsOptional<Opt<T, fallback>> = true;
template <class T>
inline constexpr bool kIsOptional<std::optional<T>> = true;

// `call` is the method as its table writes it: "SetAnimationTree(IAnimationNode *, bool)".
void CheckArgumentCount(PyObject *arguments, const char *call, int minCount);

template <class T>
void ReadArgumentAt(PyObject *arguments, Py_ssize_t index, T &out) {
    if (index >= PyTuple_GET_SIZE(arguments)) return;
    std::string label = "() argument " + std::to_string(index + 1) + (kIsOptional<T> ? " optionally" : "");
    Checked(ReadArgument(PyTuple_GET_ITEM(arguments, index), out, label.c_str()));
}

template <auto function, class R, class... A>
PyObject *CallObjectMethod(auto &object, PyObject *arguments, const char *call, Parameters<A...>) {
    CheckArgumentCount(arguments, call, (0 + ... + !kIsOptional<Bare<A>>));
    return [&](Bare<A>... values) {
        Py_ssize_t index = 0;
        (ReadArgumentAt(arguments, index++, values), ...);
        return Finish<R>([&]() -> R { return Apply<function>(object, values...); });
    }(Bare<A>()...);
}

template <auto function, Literal call>
PyObject *ObjectMethodEntry(PyObject *self, PyObject *arguments) {
    using S = Signature<decltype(function)>;
    try {
        auto &object = Receiver<typename S::Self>::Get(self, Use::Method);
        return CallObjectMethod<function, typename S::Result>(object, arguments, call.text, typename S::Rest());
    } catch (...) {
        SetCaughtError();
        return nullptr;
    }
}

void RequireObjectValue(PyObject *self, PyObject *value); // raises for a deletion

template <auto function>
int ObjectSetterEntry(PyObject *self, PyObject *value, void *label) {
    using S = Signature<decltype(function)>;
    try {
        RequireObjectValue(self, value);
        Bare<typename S::Rest::First> converted{};
        Checked(ReadArgument(value, converted, static_cast<const char *>(label)));
        Apply<function>(Receiver<typename S::Self>::Get(self, Use::Setter), converted);
        return 0;
    } catch (...) {
        SetCaughtError();
        return -1;
    }
}
int RefuseWrite(PyObject *self, PyObject *value, void *name);

void RegisterObjectType(PyObjectPlus::Type &type, const TypeSpec &spec);

template <class T>
void ObjectDeallocEntry(PyObject *self) {
    if (!g_interpreterEnded) PyObject_ClearWeakRefs(self);
    delete static_cast<T *>(self);
}

} // namespace detail

// A method whose errors name it and its C++ types: "CreateNode() expects 1 argument of type std::string". Parameters
// are read by the conversions of engine/script/Conversions.h; those that are Opt or std::optional may be left out.
template <auto function, detail::Literal call>
constexpr PyMethodDef ObjectMethod() {
    return {detail::kMethodName<call>.text, detail::ObjectMethodEntry<function, call>, METH_VARARGS, call.text};
}

// `label` begins the message for a value that cannot be converted.
template <auto get, auto set>
constexpr PyGetSetDef ObjectProperty(const char *name, const char *label = "") {
    return {const_cast<char *>(name), detail::GetterEntry<get>, detail::ObjectSetterEntry<set>, nullptr,
            const_cast<char *>(label)};
}
template <auto get>
constexpr PyGetSetDef ObjectReadOnly(const char *name) {
    return {const_cast<char *>(name), detail::GetterEntry<get>, detail::RefuseWrite, nullptr, const_cast<char *>(name)};
}

// Before the first object of the class is linked. Without a base in `spec` it is PyObjectPlus.
template <ScriptObject T>
void RegisterObjectType(const TypeSpec &spec) {
    PyObjectPlus::Type &type = g_objectType<T>;
    type.tp_basicsize = sizeof(T);
    type.tp_dealloc = detail::ObjectDeallocEntry<T>;
    detail::RegisterObjectType(type, spec);
}

} // namespace kivo::python
