#pragma once

#include <cstdint>
#include <span>

namespace kivo::world {

class IObjectFactory;
class IObjectMgr;
class Scene;

// How a type of space object is connected to the world. Any of the functions may be null.
struct ObjectKind {
    const char *name;
    uint32_t typeId; // the name's hash
    IObjectFactory &(*factory)();
    // Creates the manager for a new scene, which owns it. If this is null, the scene uses a SimpleMgr.
    IObjectMgr *(*createManager)(Scene &scene);
    // Set up and clean up what the objects of the type share. The world calls `start` at its own start, in the order of
    // the table, and `stop` in the opposite order, after all factories have shut down.
    bool (*start)();
    void (*stop)();
};

std::span<const ObjectKind> GetObjectKinds();

} // namespace kivo::world
