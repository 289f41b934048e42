#pragma once

#include <cstdint>
#include <span>

namespace kivo::world {

class IObjectFactory;
class IObjectMgr;
class Scene;

// How a kind of space object plugs into the world. Any of the functions may be null.
struct ObjectKind {
    const char *name;
    uint32_t typeId; // the name's hash
    IObjectFactory &(*factory)();
    // For each new scene, which owns it. Null: a SimpleMgr.
    IObjectMgr *(*createManager)(Scene &scene);
    // What the objects of the kind share. Started with the world, in the order of the table; stopped in the opposite
    // order, after all factories have shut down.
    bool (*start)();
    void (*stop)();
};

std::span<const ObjectKind> GetObjectKinds();

} // namespace kivo::world
