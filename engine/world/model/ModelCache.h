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

// Describes an object for a socket: what it is, and with which levels a model creates it.
struct BoundObjectKey {
    std::string path; // a file, or "project:event"
    int shaderLevel = 0;
    int effectLevel = 0;

    bool operator==(const BoundObjectKey &) const = default;
};

// Creates a model, an effect, or a speaker from a resource. If `resource` is null, creates a speaker for a sound event.
// Returns null if that is not possible.
ISpaceObject *CreateBoundObject(const BoundObjectKey &key, SharedObject *resource);

// Keeps objects that triggers have removed from their sockets, so that the next model can use them. Also loads objects
// whose files were not loaded together with the mesh. Contains up to `capacity` + 1 objects, and drops the oldest ones
// first. Main thread only.
class ModelCache {
public:
    static ModelCache &Instance();

    // Returns an object from the cache, or null. It is visible, has no offset from its parent, and belongs to the
    // caller.
    ISpaceObject *Take(const BoundObjectKey &key);
    // Like Take, but creates an object if there is none in the cache. Without `isSynchronous`, loads it in the
    // background for a later call, and returns null until then.
    ISpaceObject *Get(const BoundObjectKey &key, bool isSynchronous);
    // Removes the object from its parent. If a script has used the object, destroys it instead, because it may have
    // been changed.
    void Put(ISpaceObject &object, BoundObjectKey key);
    // Also cancels what is being loaded.
    void Clear();

    size_t GetCount() const { return entries_.size(); }

    size_t capacity = 30;

private:
    struct Entry {
        BoundObjectKey key;
        ObjectWatch<ISpaceObject> object; // null if a script that has used a part of it has destroyed it
    };
    struct Pending {
        BoundObjectKey key;
        common::Held<SpaceObjectCreationTask> task;
    };

    ModelCache();
    ~ModelCache();
    void AddLoaded();
    void KeepNewest(size_t count);

    std::list<Entry> entries_; // the oldest first
    std::vector<Pending> pending_;
};

} // namespace kivo::world
