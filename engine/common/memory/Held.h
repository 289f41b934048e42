#pragma once

#include <memory>

namespace kivo::common {

struct Releaser {
    template <class T>
    void operator()(T *object) const {
        object->Release();
    }
};

// Owns an object that is deleted with Release, or one reference to a reference-counted object.
template <class T>
using Held = std::unique_ptr<T, Releaser>;

// Adds a reference. Returns null for null.
template <class T>
Held<T> Hold(T *object) {
    if (object) object->AddRef();
    return Held<T>(object);
}

} // namespace kivo::common
