#pragma once

#include <utility>

namespace cocos2d {

// Smart pointer that holds one reference to a UI object. Converts to and from the raw pointers that the UI's functions
// take.
template <class T>
class RefPtr {
public:
    RefPtr() = default;
    RefPtr(T *object) : _object(object) {
        if (_object) _object->retain();
    }
    RefPtr(const RefPtr &other) : RefPtr(other._object) {}
    RefPtr(RefPtr &&other) noexcept : _object(std::exchange(other._object, nullptr)) {}
    ~RefPtr() {
        if (_object) _object->release();
    }
    // Releases the old object last, so its destructor already sees the new one here.
    RefPtr &operator=(RefPtr other) noexcept {
        std::swap(_object, other._object);
        return *this;
    }

    // Takes over a reference that the caller owns, such as the first reference of a new object.
    static RefPtr adopt(T *object) {
        RefPtr pointer;
        pointer._object = object;
        return pointer;
    }

    T *get() const { return _object; }
    operator T *() const { return _object; }
    T *operator->() const { return _object; }

private:
    T *_object = nullptr;
};

// Creates an object without using the autorelease pool.
template <class T, class... Arguments>
RefPtr<T> makeRef(Arguments &&...arguments) {
    return RefPtr<T>::adopt(new T(std::forward<Arguments>(arguments)...));
}

} // namespace cocos2d
