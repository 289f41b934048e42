#pragma once

#include "engine/script/Visitor.h"

namespace kivo::python {

// A script callable that the engine calls later. Copies share the objects. Main thread, under the interpreter's lock.
class PyCallback {
public:
    // If `arguments` is null, the callable is called without arguments. `keepAlive` is kept alive as long as the
    // callback.
    PyCallback(PyObject *callable, PyObject *arguments, PyObject *keepAlive = nullptr)
        : callable_(Ref::Share(callable)), arguments_(Ref::Share(arguments)), keepAlive_(Ref::Share(keepAlive)) {}
    virtual ~PyCallback() = default;
    PyCallback(const PyCallback &) = default;
    PyCallback &operator=(const PyCallback &) = default;

    // Ignores the result, and logs an exception.
    void Invoke() const { Invoke(arguments_.Get()); }
    void Invoke(PyObject *arguments) const; // a tuple to use instead of the stored one
    // Whether the callback calls this script object. Two bound methods are the same if they have the same function and
    // instance.
    bool IsSame(const void *object) const;
    void VisitScripts(Visitor &visit) { visit(callable_), visit(arguments_), visit(keepAlive_); }

private:
    Ref callable_;
    Ref arguments_;
    Ref keepAlive_;
};

} // namespace kivo::python
