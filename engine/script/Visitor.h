#pragma once

#include "engine/script/Ref.h"

#include <ranges>
#include <vector>

namespace kivo::python {

class Visitor;

// A value that may be part of a cycle of script objects says what it holds of them, itself or through its engine
// object, so that the interpreter's collector can end the cycle:
//
//     void VisitScripts(Visitor &visit) { visit(callback_), visit(members_); }
//
// Each reference that is its own, once. One that it leaves out keeps a cycle; one that is another's, or is visited
// twice, has the collector end what lives. Runs at any moment at which a script object is made, on any thread that
// holds the interpreter's lock, so it makes none and changes nothing.
template <class T>
concept HoldsScripts = requires(T &value, Visitor &visit) {
    value.VisitScripts(visit);
};

class Visitor {
public:
    // Shows the references to the collector,
    Visitor(visitproc visit, void *argument) : visit_(visit), argument_(argument) {}
    // or takes them away, to break a cycle. They go at its end, when nobody has any of them left.
    Visitor() = default;
    Visitor(const Visitor &) = delete;
    Visitor &operator=(const Visitor &) = delete;

    // Empty ones are passed over.
    void operator()(Ref &reference) {
        if (IsTaking())
            taken_.push_back(std::move(reference));
        else
            Show(reference.Get());
    }
    void operator()(HoldsScripts auto &holder) { holder.VisitScripts(*this); }
    // A map's values count.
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
    // One that is never taken: the value cannot do without it, or an engine object drops it at its own end.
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
