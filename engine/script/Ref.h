#pragma once

#include "engine/script/Interpreter.h"

#include <utility>

namespace kivo::python {

// Set once the interpreter has ended: whoever still holds script objects then just forgets them.
inline bool g_interpreterEnded = false;

// Owns one reference on a script object, or holds nothing. The interpreter's lock is held wherever one is used.
class Ref {
public:
    Ref() = default;
    // Takes over a reference, as most of the interpreter's functions return it.
    static Ref Take(PyObject *object) { return Ref(object); }
    // Adds a reference of its own to a borrowed object.
    static Ref Share(PyObject *object) {
        Py_XINCREF(object);
        return Ref(object);
    }
    Ref(const Ref &other) : object_(other.object_) { Py_XINCREF(object_); }
    Ref(Ref &&other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
    Ref &operator=(Ref other) noexcept {
        std::swap(object_, other.object_); // the old object goes last: its end may run script code
        return *this;
    }
    ~Ref() {
        if (!g_interpreterEnded) Py_XDECREF(object_);
    }

    PyObject *Get() const { return object_; }
    explicit operator bool() const { return object_ != nullptr; }
    // Gives the reference away, as the interpreter wants results.
    [[nodiscard]] PyObject *Release() { return std::exchange(object_, nullptr); }

private:
    explicit Ref(PyObject *object) : object_(object) {}

    PyObject *object_ = nullptr;
};

} // namespace kivo::python
