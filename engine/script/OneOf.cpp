#include "engine/script/OneOf.h"

#include "engine/script/Integers.h"

namespace kivo::python {

using namespace std::string_literals;

std::optional<int> detail::Kind<int>::Find(PyObject *object) {
    int64_t value;
    return TakeInteger(object, value) && std::in_range<int>(value) ? std::optional(int(value)) : std::nullopt;
}

void detail::RaiseNoneOf(std::initializer_list<const PyTypeObject *> kinds) {
    std::string names;
    for (size_t i = 0; const PyTypeObject *kind : kinds) {
        if (i++ > 0) names += i < kinds.size() ? ", " : " or ";
        names += kind == &PyInt_Type      ? "an int"
                 : kind == &PyString_Type ? "a string"
                                          : "a "s + (kind ? kind->tp_name : "registered type");
    }
    Raise(PyExc_TypeError, "%s is required!", names.c_str());
}

} // namespace kivo::python
