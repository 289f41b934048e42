#pragma once

#include <utility>

namespace kivo::python {

// Holds a reference on an engine object that counts them itself (AddRef, Release): what most script types are made of.
template <class T>
class Counted {
public:
    Counted() = default;
    // Takes over a reference, as the engine's makers return it.
    static Counted Take(T *object) {
        Counted counted;
        counted.object_ = object;
        return counted;
    }
    static Counted Share(T *object) {
        if (object) object->AddRef();
        return Take(object);
    }
    Counted(const Counted &other) : Counted(Share(other.object_)) {}
    Counted(Counted &&other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
    Counted &operator=(Counted other) noexcept {
        std::swap(object_, other.object_);
        return *this;
    }
    ~Counted() {
        if (object_) object_->Release();
    }

    T *Get() const { return object_; }
    T *operator->() const { return object_; }
    explicit operator bool() const { return object_ != nullptr; }

private:
    T *object_ = nullptr;
};

} // namespace kivo::python
