#pragma once

#include <cstdint>
#include <utility>

namespace cocos2d {

// The root of all objects of the UI kit. An object is born with one reference; `create` functions hand that one to the
// autorelease pool, so what nobody retains is gone at the next tick.
//
// Any thread may make an object, but only one at a time counts its references.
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
    // Its destructors are running: what they call may still meet it, but must not keep it.
    bool isDying() const { return _referenceCount >= kDying; }

    // Counted from 1 in the order of construction: unlike an address, it is not used again.
    uint32_t getObjectId() const { return _id; }

    // The one script object that stands for this one, or null. Neither side counts a reference to the other: each
    // clears the other's pointer when it goes.
    void *_scriptWrapper = nullptr;

protected:
    Ref();

private:
    // The count from then on: what runs meanwhile may hold the object for a moment without ending it again.
    static constexpr uint32_t kDying = 1u << 31;

    [[gnu::cold]] void destroy();

    uint32_t _referenceCount = 1;
    const uint32_t _id;
};

// What `create` functions return: a new object whose reference the autorelease pool holds.
template <class T, class... Arguments>
T *makeAutoreleased(Arguments &&...arguments) {
    T *object = new T(std::forward<Arguments>(arguments)...);
    object->autorelease();
    return object;
}

} // namespace cocos2d
