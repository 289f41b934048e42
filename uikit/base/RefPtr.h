#pragma once

#include <utility>

namespace cocos2d {

// One counted reference to a kit object. It converts to and from the plain pointers that the kit's operations take.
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
    // The old object goes last: its destructor sees the new one here.
    RefPtr &operator=(RefPtr other) noexcept {
        std::swap(_object, other._object);
        return *this;
    }

    // Takes over a reference that the caller has, such as the one that an object is born with.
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

// A new object that the autorelease pool knows nothing of.
template <class T, class... Arguments>
RefPtr<T> makeRef(Arguments &&...arguments) {
    return RefPtr<T>::adopt(new T(std::forward<Arguments>(arguments)...));
}

} // namespace cocos2d
