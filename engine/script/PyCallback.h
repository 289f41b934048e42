#pragma once

#include "engine/script/Visitor.h"

namespace kivo::python {

// A script callable that the engine calls later. Copies share the objects. Main thread, under the interpreter's lock.
class PyCallback {
public:
    // Without arguments the callable is called with none. `keepAlive` is held for as long as the callback lives.
    PyCallback(PyObject *callable, PyObject *arguments, PyObject *keepAlive = nullptr)
        : callable_(Ref::Share(callable)), arguments_(Ref::Share(arguments)), keepAlive_(Ref::Share(keepAlive)) {}
    virtual ~PyCallback() = default;
    PyCallback(const PyCallback &) = default;
    PyCallback &operator=(const PyCallback &) = default;

    // The result is dropped, an exception reported.
    void Invoke() const { Invoke(arguments_.Get()); }
    void Invoke(PyObject *arguments) const; // a tuple in place of its own
    // Whether this calls the script object. Two bound methods are the same when they bind one function to one instance.
    bool IsSame(const void *object) const;
    void VisitScripts(Visitor &visit) { visit(callable_), visit(arguments_), visit(keepAlive_); }

private:
    Ref callable_;
    Ref arguments_;
    Ref keepAlive_;
};

} // namespace kivo::python
