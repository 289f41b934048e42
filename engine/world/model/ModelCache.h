#pragma once

#include "engine/common/memory/Held.h"
#include "engine/world/space/ObjectWatch.h"

#include <cstdint>
#include <list>
#include <string>
#include <vector>

namespace kivo {
class SharedObject;
}

namespace kivo::world {

class ISpaceObject;
class SpaceObjectCreationTask;

// What a socket names, as one model wants it made.
struct BoundObjectKey {
    std::string path; // a file, or "project:event"
    int shaderLevel = 0;
    int effectLevel = 0;

    bool operator==(const BoundObjectKey &) const = default;
};

// A model, an effect or a speaker, by the resource; without one, the speaker of a sound event. Or null.
ISpaceObject *CreateBoundObject(const BoundObjectKey &key, SharedObject *resource);

// Keeps the objects that triggers have taken off their sockets for the next model that wants the same, and loads those
// whose files a mesh has not brought along. It holds its capacity and one more; the oldest go first. Main thread only.
class ModelCache {
public:
    static ModelCache &Instance();

    // One that is ready, or null. The caller owns it; it is shown, and stands at its node's origin.
    ISpaceObject *Take(const BoundObjectKey &key);
    // The same, or else one that is made: now, or in the background for a later call. Null while that is going on.
    ISpaceObject *Get(const BoundObjectKey &key, bool isSynchronous);
    // Takes it from its parent. One that a script knows is destroyed instead, for that may have done anything to it.
    void Put(ISpaceObject &object, BoundObjectKey key);
    // Also of what is being loaded.
    void Clear();

    size_t GetCount() const { return entries_.size(); }

    size_t capacity = 30;

private:
    struct Entry {
        BoundObjectKey key;
        ObjectWatch<ISpaceObject> object; // null once a script that knew a part of it has destroyed it
    };
    struct Pending {
        BoundObjectKey key;
        common::Held<SpaceObjectCreationTask> task;
    };

    ModelCache();
    ~ModelCache();
    void TakeInLoaded();
    void KeepNewest(size_t count);

    std::list<Entry> entries_; // the oldest first
    std::vector<Pending> pending_;
};

} // namespace kivo::world
