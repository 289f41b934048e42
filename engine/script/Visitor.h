#pragma once

#include "engine/script/Ref.h"

#include <ranges>
#include <vector>

namespace kivo::python {

class Visitor;

// A value that may be part of a reference cycle implements VisitScripts. It reports the script objects that the value
// holds, directly or through its engine object, so that the garbage collector can free the cycle:
//
//     void VisitScripts(Visitor &visit) { visit(callback_), visit(members_); }
//
// Visit each reference that the value owns exactly once. A missing reference leaks the cycle. A reference that
// something else owns, or that is visited twice, makes the collector destroy living objects. VisitScripts may run
// whenever a script object is created, on any thread that holds the interpreter's lock. So it must not create objects
// or change anything.
template <class T>
concept HoldsScripts = requires(T &value, Visitor &visit) {
    value.VisitScripts(visit);
};

class Visitor {
public:
    // Reports the references to the garbage collector.
    Visitor(visitproc visit, void *argument) : visit_(visit), argument_(argument) {}
    // Takes the references away, to break a cycle. They are released at the end, when no object holds any of them.
    Visitor() = default;
    Visitor(const Visitor &) = delete;
    Visitor &operator=(const Visitor &) = delete;

    // Ignores an empty reference.
    void operator()(Ref &reference) {
        if (IsTaking())
            taken_.push_back(std::move(reference));
        else
            Show(reference.Get());
    }
    void operator()(HoldsScripts auto &holder) { holder.VisitScripts(*this); }
    // Visits all items of a container, and the values of a map.
    template <std::ranges::range Container>
    void operator()(Container &references) {
        for (auto &entry : references) {
            if constexpr (requires { entry.second; })
                (*this)(entry.second);
            else
                (*this)(entry);
        }
        if constexpr (requires { references.clear(); })
            if (IsTaking()) references.clear();
    }
    // Reports a reference that is never taken away, because the value needs it, or because an engine object releases it
    // when it is destroyed.
    void Show(PyObject *object) {
        if (object && !IsTaking() && result_ == 0) result_ = visit_(object, argument_);
    }

    bool IsTaking() const { return !visit_; }
    int GetResult() const { return result_; }

private:
    visitproc visit_ = nullptr;
    void *argument_ = nullptr;
    int result_ = 0;
    std::vector<Ref> taken_;
};

} // namespace kivo::python
