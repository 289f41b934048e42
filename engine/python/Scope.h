#pragma once

#include "engine/python/Python.h"

namespace kivo::python {

// Put one on the stack around everything that the host does with the interpreter. It holds the lock, and reports an
// exception that is pending at the end. An exception that was already pending at the start is restored: an object that
// is destroyed while a script fails may call the engine.
class Scope {
public:
    explicit Scope(Python &host) : host_(host), lock_(host.LockInterpreter()) {
        if (IsFailing()) PyErr_Fetch(&type_, &value_, &traceback_);
    }
    ~Scope() {
        if (IsFailing()) host_.CheckError();
        if (type_) PyErr_Restore(type_, value_, traceback_);
        host_.UnlockInterpreter(lock_);
    }
    Scope(const Scope &) = delete;
    Scope &operator=(const Scope &) = delete;

private:
    static bool IsFailing() { return _PyThreadState_Current->curexc_type != nullptr; } // PyErr_Occurred without a call

    Python &host_;
    int lock_;
    PyObject *type_ = nullptr, *value_ = nullptr, *traceback_ = nullptr;
};

} // namespace kivo::python
