#pragma once

#include "engine/script/Bind.h"
#include "engine/script/Receiver.h"

// The methods and attributes of the script type that holds a T:
//
//     constexpr Methods<Vector3> kMethods = {
//         Method<&Vector3::Dot>("dot", "dot(v) -> float"),
//         Method<Normalize>("normalize", "normalize(f = 1.0)"), // void Normalize(Vector3 &self, Opt<float, 1.0f> f)
//     };
//     constexpr Attributes<Vector3> kAttributes = {
//         Field<&Vector3::x>("x"),
//         ReadOnly<&Vector3::Length>("length"),
//         ReadOnly<[](const Vector3 &self) { return self.Dot(self); }>("length_sqr"),
//     };
//
// For the possible receivers of a function see engine/script/Receiver.h, for `As` see engine/script/Parameters.h.
namespace kivo::python {

namespace detail {

void RequireValue(PyObject *value); // raises if the script deletes the attribute

template <class Target, class A, bool isOwn, class F>
[[gnu::noinline]] int Assign(F function, PyObject *self, PyObject *value, const char *error) {
    static_assert(!Target::kCanDangle || !std::is_same_v<A, PyObject *>,
                  "Looking at the value may run script code, which may destroy the receiver: take a Self<T>");
    if (!Target::kAnyThread && RefuseOtherThreads()) return -1;
    try {
        RequireValue(value);
        Target::Get(self, Use::Setter); // checked again after the value has been read, as in a call
        if constexpr (isOwn)
            Apply<Target>(function, self, Use::Setter, Value<A>::Read(value, error));
        else
            Apply<Target>(function, self, Use::Setter, Unwrap(Value<A>::Read(value, error)));
        return 0;
    } catch (...) {
        SetCaughtError();
        return -1;
    }
}

template <class Target, auto function>
PyObject *GetterEntry(PyObject *self, void *) {
    return CallNoArgs<Target>(ToPointer(function), self, Use::Getter);
}
template <class Target, class A, bool isOwn, auto function>
int SetterEntry(PyObject *self, PyObject *value, void *error) {
    return Assign<Target, A, isOwn>(ToPointer(function), self, value, static_cast<const char *>(error));
}

template <class First, class... More>
First FirstOf(List<First, More...>);

// A row contains a function. The table that the row is put into adds the type T.
template <auto function, class... As>
struct MethodRow {
    const char *name, *doc;
    int flags;
};
struct StaticRow {
    PyMethodDef entry;
};
template <auto get, auto set, class As> // nullptr if it cannot be read or written
struct AttributeRow {
    const char *name, *error, *doc;
};

} // namespace detail

template <class T>
struct MethodOf : PyMethodDef {
    consteval MethodOf(detail::StaticRow row) : PyMethodDef(row.entry) {}
    template <auto function, class... As>
    consteval MethodOf(detail::MethodRow<function, As...> row) : PyMethodDef{row.name, nullptr, row.flags, row.doc} {
        using S = detail::Signature<decltype(function)>;
        using Read = typename detail::ChooseReading<typename S::Rest, As...>::Type;
        ml_meth = detail::CallEntry<detail::Receiver<T, typename S::Self>, Read, function>;
        ml_flags |= Read::kFlags;
    }
    // Rows of other kinds create their entry themselves.
    template <class Row>
    consteval MethodOf(Row row) : PyMethodDef(row.template For<T>()) {}
};
template <class T>
using Methods = MethodOf<T>[];

// `flags` are METH_ flags, in addition to those that follow from the signature.
template <auto function, class... As>
consteval detail::MethodRow<function, As...> Method(const char *name, const char *doc, int flags = 0) {
    return {name, doc, flags};
}
template <auto function, class... As>
consteval detail::StaticRow StaticMethod(const char *name, const char *doc) {
    PyMethodDef entry = Function<function, As...>(name, doc);
    entry.ml_flags |= METH_STATIC;
    return {entry};
}

template <class T>
struct AttributeOf : PyGetSetDef {
    template <auto read, auto write, class As>
    consteval AttributeOf(detail::AttributeRow<read, write, As> row)
        : PyGetSetDef{const_cast<char *>(row.name), nullptr, nullptr, const_cast<char *>(row.doc),
                      const_cast<char *>(row.error)} {
        using namespace detail;
        if constexpr (!std::is_null_pointer_v<decltype(read)>) get = GetterEntry<ReceiverOf<T, decltype(read)>, read>;
        if constexpr (std::is_same_v<decltype(write), setter>) {
            set = write; // has the interpreter's own signature
        } else if constexpr (!std::is_null_pointer_v<decltype(write)>) {
            constexpr bool isOwn = std::is_void_v<As>;
            using Own = decltype(FirstOf(typename Signature<decltype(write)>::Rest()));
            set = SetterEntry<ReceiverOf<T, decltype(write)>, std::conditional_t<isOwn, Own, As>, isOwn, write>;
        }
    }
};
template <class T>
using Attributes = AttributeOf<T>[];

// `error` is the text of the TypeError for a value of another type.
template <auto get, auto set, class As = void>
consteval detail::AttributeRow<get, set, As> Property(const char *name, const char *error = nullptr,
                                                      const char *doc = nullptr) {
    return {name, error, doc};
}
template <auto member, class As = void>
consteval detail::AttributeRow<member, member, As> Field(const char *name, const char *error = nullptr,
                                                         const char *doc = nullptr) {
    return {name, error, doc};
}
template <auto get>
consteval detail::AttributeRow<get, nullptr, void> ReadOnly(const char *name, const char *doc = nullptr) {
    return {name, nullptr, doc};
}
template <auto set, class As = void>
consteval detail::AttributeRow<nullptr, set, As> WriteOnly(const char *name, const char *error = nullptr,
                                                           const char *doc = nullptr) {
    return {name, error, doc};
}

} // namespace kivo::python
