#pragma once

#include <memory>

namespace kivo::common {

struct Releaser {
    template <class T>
    void operator()(T *object) const {
        object->Release();
    }
};

// An object that ends with Release, or one reference to an object that counts them.
template <class T>
using Held = std::unique_ptr<T, Releaser>;

// A new reference; null stays null.
template <class T>
Held<T> Hold(T *object) {
    if (object) object->AddRef();
    return Held<T>(object);
}

} // namespace kivo::common
