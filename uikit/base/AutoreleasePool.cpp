#include "uikit/base/AutoreleasePool.h"

#include "uikit/base/Ref.h"

namespace cocos2d {

AutoreleasePool *AutoreleasePool::getCurrent() {
    static AutoreleasePool *const pool = new AutoreleasePool;
    return pool;
}

void AutoreleasePool::clear() {
    std::vector<Ref *> going;
    going.swap(_objects);
    for (Ref *object : going) object->release();
    going.clear();
    if (_objects.empty()) _objects.swap(going); // keep the allocated memory for the next tick
}

void AutoreleasePool::drain() {
    while (!_objects.empty()) clear();
}

} // namespace cocos2d
