#pragma once

#include "engine/script/Interpreter.h"

#include <utility>

namespace kivo::python {

// True once the interpreter has ended. Script objects that are still held after that are not released.
inline bool g_interpreterEnded = false;

// Smart pointer that owns a reference to a script object, or is empty. Use it only under the interpreter's lock.
class Ref {
public:
    Ref() = default;
    // Takes ownership of a new reference, which most of the interpreter's functions return.
    static Ref Take(PyObject *object) { return Ref(object); }
    // Adds a reference to a borrowed object.
    static Ref Share(PyObject *object) {
        Py_XINCREF(object);
        return Ref(object);
    }
    Ref(const Ref &other) : object_(other.object_) { Py_XINCREF(object_); }
    Ref(Ref &&other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
    Ref &operator=(Ref other) noexcept {
        std::swap(object_, other.object_); // releases the old object last, because that may run script code
        return *this;
    }
    ~Ref() {
        if (!g_interpreterEnded) Py_XDECREF(object_);
    }

    PyObject *Get() const { return object_; }
    explicit operator bool() const { return object_ != nullptr; }
    // Gives up ownership of the reference, for functions that return one to the interpreter.
    [[nodiscard]] PyObject *Release() { return std::exchange(object_, nullptr); }

private:
    explicit Ref(PyObject *object) : object_(object) {}

    PyObject *object_ = nullptr;
};

} // namespace kivo::python
