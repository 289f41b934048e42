#pragma once

#include "engine/script/Overloads.h"
#include "engine/zidaruz/script/Callback.h"
#include "engine/zidaruz/script/KitModules.h"
#include "engine/zidaruz/script/KitObject.h"
#include "engine/zidaruz/script/KitValues.h"
#include "engine/zidaruz/script/PythonEngine.h"

// To bind a class of the UI (uikit/, here called the kit) to a script type (docs/bindings.md), write a file in
// bindings/ with a line for each method,
//
//     constexpr Methods<Gauge> kGauge = {
//         Static<"create", &Gauge::create>,
//         Method<"getLevel", &Gauge::getLevel>,
//         Method<"setLevel", Pick<float>(&Gauge::setLevel), Pick<int, int>(&Gauge::setLevel)>,
//         Method<"fill", Defaults<&Gauge::fill, true>>,
//         Method<"isFull", [](Gauge &self) { return self.getLevel() == 1; }>("A remark, if need be."),
//     };
//     void BindGauge() {
//         BindClass<Gauge, Node>(kCore, "Gauge", kGauge);
//         BindEnum<Gauge::Direction>();
//     }
//
// and add the function's name to bindings/Bindings.h. The receiver and the objects among the arguments are kept alive
// until the call has ended.
namespace kivo::zidaruz {

using python::Defaults;
using python::Literal;
using python::Pick;

// A class with a single object, which is not reference-counted.
template <class T>
concept Single = !Counted<T> && requires {
    T::getInstance();
};

struct MethodEntry {
    PyCFunction call;
    const python::Overloads *overloads;
    const char *remark; // in its documentation, behind the declaration; may be null
};

namespace detail {

template <bool isStatic, Literal name, auto... forms>
struct MethodRow {
    const char *remark = nullptr;

    consteval MethodRow operator()(const char *text) const { return {text}; }
};

// Sets the error for a call while the kit is not running. Always returns null.
PyObject *RefuseWhileStopped();

// Call after a failed call. If an object among the arguments has been destroyed, the error then says so. Always returns
// null.
PyObject *ReportDestroyedArgument(PyObject *arguments);

// Calls the method on the object of a wrapper, on the single object, or on a value. Does not check the thread. Hot
// path.
template <class T>
PyObject *CallMethodUnchecked(const python::Overloads &method, PyObject *self, PyObject *arguments) {
    const char *prefix = g_class<T>.prefix;
    if constexpr (Counted<T>) {
        if (!PythonEngine::IsRunning()) return RefuseWhileStopped();
        const cocos2d::RefPtr<T> held(method.isStatic ? nullptr : static_cast<T *>(KitObject::Of(self).Get()));
        return method.Call(prefix, held.get(), arguments);
    } else if constexpr (Single<T>) {
        if (!PythonEngine::IsRunning()) return RefuseWhileStopped();
        return method.Call(prefix, T::getInstance(), arguments);
    } else {
        return method.Call(prefix, method.isStatic ? nullptr : &python::Instance<T>::Of(self), arguments);
    }
}

template <class T>
[[gnu::noinline]] PyObject *CallMethod(const python::Overloads &method, PyObject *self, PyObject *arguments) {
    constexpr bool isValue = !Counted<T> && !Single<T> && !std::is_empty_v<T>;
    if (!isValue && python::RefuseOtherThreads()) return nullptr;
    PyObject *result = CallMethodUnchecked<T>(method, self, arguments);
    return result ? result : ReportDestroyedArgument(arguments);
}

template <class T, const python::Overloads &method>
PyObject *MethodEntryPoint(PyObject *self, PyObject *arguments) {
    return CallMethod<T>(method, self, arguments);
}

} // namespace detail

// Rows of a table. The forms of a method are tried in this order: engine/script/Overloads.h.
template <Literal name, auto... forms>
inline constexpr detail::MethodRow<false, name, forms...> Method;
template <Literal name, auto... forms>
inline constexpr detail::MethodRow<true, name, forms...> Static;

template <class T>
struct MethodOf : MethodEntry {
    template <bool isStatic, Literal name, auto... forms>
    consteval MethodOf(detail::MethodRow<isStatic, name, forms...> row)
        : MethodOf(Tag<python::kOverloads<std::conditional_t<isStatic, void, T>, name, forms...>>(), row.remark) {}

private:
    template <const python::Overloads &>
    struct Tag {};
    template <const python::Overloads &method>
    consteval MethodOf(Tag<method>, const char *text)
        : MethodEntry{detail::MethodEntryPoint<T, method>, &method, text} {}
};
template <class T>
using Methods = MethodOf<T>[];
template <class T>
using MethodTable = std::type_identity_t<std::span<const MethodOf<T>>>;

// A member of a value type, which is a number. Create it from that member of the object that also has the default
// values (see ValueSpec): the offset of the member is computed from its address.
struct Field {
    template <class T>
    Field(std::string name, T &member)
        : name(std::move(name)), address(&member), type(python::kTypeName<T>), isOptional(std::is_floating_point_v<T>),
          get([](const void *field) { return python::Value<T>::Make(*static_cast<const T *>(field)); }),
          set([](void *field, PyObject *value) {
              python::Exact<T> argument;
              return argument.Take(value) && (*static_cast<T *>(field) = argument.Get(), true);
          }) {}

    std::string name;
    const void *address;
    python::TypeName type;
    bool isOptional; // as an argument of the type's constructor
    PyObject *(*get)(const void *field);
    bool (*set)(void *field, PyObject *value);
};
using Fields = std::vector<Field>;

namespace detail {

struct ClassSpec {
    const Package &package;
    const char *name;
    std::vector<MethodEntry> methods;
};
struct ValueSpec {
    size_t size;
    const void *initial; // an object with the default values, to which `fields` refers; never destroyed
    Fields fields;
    bool (*isEqual)(const void *a, const void *b);
};

ScriptClass AddCountedClass(const ClassSpec &spec, const std::type_info &kitClass, const ScriptClass *base,
                            std::span<const PyGetSetDef> attributes);
ScriptClass AddSingleClass(const ClassSpec &spec);
ScriptClass AddValueClass(const ClassSpec &spec, ValueSpec value);
PyObject *GetSingleObject(const ScriptClass &single); // a new reference

} // namespace detail

// Binds a reference-counted class. Base is its nearest base class that is bound, and has to be bound before. Only Ref
// has void.
template <Counted T, class Base>
void BindClass(const Package &package, const char *name, MethodTable<T> methods = {},
               std::span<const PyGetSetDef> attributes = {}) {
    static_assert(std::is_void_v<Base> || std::is_base_of_v<Base, T>);
    g_class<T> = detail::AddCountedClass({package, name, {methods.begin(), methods.end()}}, typeid(T),
                                         std::is_void_v<Base> ? nullptr : &g_class<Base>, attributes);
}

// Binds a class with a single object. Its methods are called on the object that `getInstance` returns at that time.
template <Single T>
void BindSingle(const Package &package, const char *name, MethodTable<T> methods) {
    g_class<T> = detail::AddSingleClass({package, name, {methods.begin(), methods.end()}});
}

// Binds a plain value, which scripts create from its fields or as a copy, and compare with ==. It also needs a line in
// KitValues.h.
//
//     BindValue<Size>(kCore, "Size", [](Size &s) { return Fields{{"width", s.width}, {"height", s.height}}; });
template <class T>
void BindValue(const Package &package, const char *name, Fields (*getFields)(T &), MethodTable<T> methods = {}) {
    static_assert(std::is_trivially_copyable_v<T> && alignof(T) <= 8);
    static T initial{};
    auto isEqual = [](const void *a, const void *b) {
        return *static_cast<const T *>(a) == *static_cast<const T *>(b);
    };
    g_class<T> = detail::AddValueClass({package, name, {methods.begin(), methods.end()}},
                                       {sizeof(T), &initial, getFields(initial), isEqual});
    python::g_type<T> = g_class<T>.type;
}

// Functions of the module `cc` itself: a table of Static rows.
struct FreeFunctions {};
void BindFunctions(MethodTable<FreeFunctions> functions);

} // namespace kivo::zidaruz

namespace kivo::python {

template <zidaruz::Single T>
struct Value<T> {
    static PyObject *Make(const T &) { return zidaruz::detail::GetSingleObject(zidaruz::g_class<T>); }
};

} // namespace kivo::python
