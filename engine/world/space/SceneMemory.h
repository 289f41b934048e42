#pragma once

#include <cstddef>

namespace kivo::world {

// Base class for what scenes contain by the thousand: nodes, models and their meshes, effects. `new` takes the memory
// from blocks of one large page each, which causes far fewer page faults than the heap. Empty blocks are freed, except
// the newest. Main thread only.
class SceneMemory {
public:
    static void *operator new(size_t size);
    static void operator delete(void *object, size_t size);

    static size_t GetBlockCount();
};

} // namespace kivo::world
