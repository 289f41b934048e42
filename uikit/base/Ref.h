#pragma once

#include <cstdint>
#include <utility>

namespace cocos2d {

// Base class of all UI objects. A new object has one reference. `create` functions hand it to the autorelease pool, so
// an object that is not retained is destroyed at the next tick.
//
// Any thread may create an object, but the reference count is not thread-safe: only one thread at a time may change it.
class Ref {
public:
    Ref(const Ref &) = delete;
    Ref &operator=(const Ref &) = delete;
    virtual ~Ref();

    void retain() { ++_referenceCount; }
    void release() {
        if (--_referenceCount == 0) destroy();
    }
    // Hands one reference to the autorelease pool. Main thread only.
    Ref *autorelease();
    uint32_t getReferenceCount() const { return _referenceCount; }
    // True while its destructors run. Code that they call may still access the object, but must not keep it.
    bool isDying() const { return _referenceCount >= kDying; }

    // Ids count from 1 in the order of construction. Unlike an address, an id is never reused.
    uint32_t getObjectId() const { return _id; }

    // The script object that represents this object, or null. Neither holds a reference to the other: the first to be
    // destroyed clears the other's pointer.
    void *_scriptWrapper = nullptr;

protected:
    Ref();

private:
    // The reference count while the destructors run. It is high, so that temporary references do not destroy the object
    // again.
    static constexpr uint32_t kDying = 1u << 31;

    [[gnu::cold]] void destroy();

    uint32_t _referenceCount = 1;
    const uint32_t _id;
};

// Creates an object whose reference belongs to the autorelease pool. `create` functions return such objects.
template <class T, class... Arguments>
T *makeAutoreleased(Arguments &&...arguments) {
    T *object = new T(std::forward<Arguments>(arguments)...);
    object->autorelease();
    return object;
}

} // namespace cocos2d
