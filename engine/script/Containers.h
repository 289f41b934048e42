#pragma once

#include "engine/script/Parameters.h"

#include <array>
#include <iterator>
#include <tuple>
#include <vector>

// Lists and tuples of values.
namespace kivo::python {

template <class Range>
Ref ListOf(const Range &items) {
    Ref list = Checked(PyList_New(Py_ssize_t(std::size(items))));
    Py_ssize_t index = 0;
    for (const auto &item : items) PyList_SET_ITEM(list.Get(), index++, MakeValue(item).Release());
    return list;
}
template <class Range>
Ref TupleOf(const Range &items) {
    return Checked(PyList_AsTuple(ListOf(items).Get()));
}

namespace detail {

// Copies the items of a list or tuple to a tuple, which script code cannot change while it is read.
Ref ReadItems(PyObject *value, const char *error);
void RequireTuple(PyObject *value, size_t size, const char *error);

// Converts a tuple to a Result that consists of the values T..., and back.
template <class Result, class Indices, class... T>
struct TupleValue;
template <class Result, size_t... index, class... T>
struct TupleValue<Result, std::index_sequence<index...>, T...> {
    static PyObject *Make(const Result &values) { return MakeTuple(std::get<index>(values)...).Release(); }
    static Result Read(PyObject *value, const char *error) {
        RequireTuple(value, sizeof...(T), error);
        return Result{Value<T>::Read(PyTuple_GET_ITEM(value, index), nullptr)...};
    }
    static constexpr char kFormat[] = "O";
    using Slot = ObjectSlot<TupleValue, Result>;
};

template <class T, size_t>
using Repeat = T;
template <class T, size_t... index>
TupleValue<std::array<T, sizeof...(index)>, std::index_sequence<index...>, Repeat<T, index>...>
    ArrayValue(std::index_sequence<index...>);

} // namespace detail

// Becomes a list. Arguments may be lists or tuples, whose items are read by the rules for attributes.
template <class T>
struct Value<std::vector<T>> {
    static constexpr char kFormat[] = "O";
    using Slot = detail::ObjectSlot<Value, std::vector<T>>;
    static PyObject *Make(const std::vector<T> &items) { return ListOf(items).Release(); }
    static std::vector<T> Read(PyObject *value, const char *error) {
        static_assert(!std::is_same_v<T, std::string_view> && !std::is_same_v<T, const char *>,
                      "A list may lose its texts during the call: take std::string");
        const Ref items = detail::ReadItems(value, error);
        std::vector<T> result;
        for (Py_ssize_t i = 0; i < PyTuple_GET_SIZE(items.Get()); ++i)
            result.push_back(Value<T>::Read(PyTuple_GET_ITEM(items.Get(), i), error));
        return result;
    }
};

// Tuples of a fixed size. Other arguments raise TypeError "a tuple is required!" or ValueError "tuple size must be 2!".
// The items are read by the rules for attributes.
template <class... T>
struct Value<std::tuple<T...>> : detail::TupleValue<std::tuple<T...>, std::index_sequence_for<T...>, T...> {};
template <class A, class B>
struct Value<std::pair<A, B>> : detail::TupleValue<std::pair<A, B>, std::index_sequence<0, 1>, A, B> {};
template <class T, size_t size>
struct Value<std::array<T, size>> : decltype(detail::ArrayValue<T>(std::make_index_sequence<size>())) {};

} // namespace kivo::python
