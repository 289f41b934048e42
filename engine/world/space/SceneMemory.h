#pragma once

#include <cstddef>

namespace kivo::world {

// A base for what scenes hold by the thousand: nodes, models and their meshes, effects. `new` takes them from blocks of
// a large page, whose first use costs a small part of the page faults that the heap takes. A block goes when nothing is
// left in it, but for the newest. Main thread only.
class SceneMemory {
public:
    static void *operator new(size_t size);
    static void operator delete(void *object, size_t size);

    static size_t GetBlockCount();
};

} // namespace kivo::world
