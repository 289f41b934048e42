#pragma once

#include <utility>

namespace kivo::python {

// Smart pointer to an engine object that counts its own references (AddRef, Release). Most script types hold one.
template <class T>
class Counted {
public:
    Counted() = default;
    // Takes ownership of a reference, such as the one that a function returns for a new object.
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
