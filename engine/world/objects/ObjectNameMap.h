#pragma once

#include "engine/world/space/ISpaceObject.h"

#include <map>
#include <vector>

namespace kivo::world {

class IObjectQuery;

// Objects by the hashes of their names. Does not own the objects. They are ordered by hash as a signed number, and then
// in the order in which they were added. An object must keep its name while it is in the map. Since many are never
// looked for, new objects are only sorted in by the next query.
class ObjectNameMap {
public:
    // With TypeId::kNone, accepts objects of any type.
    explicit ObjectNameMap(uint32_t typeId = TypeId::kNone) : typeId_(typeId) {}

    bool Add(ISpaceObject *object);
    bool Remove(ISpaceObject *object);
    ISpaceObject *Find(const char *name) const;
    // If `name` is null, visits all objects. The query may add and remove objects.
    void Query(IObjectQuery &query, const char *name) const;
    int GetCount() const { return int(objects_.size() + added_.size()); }

private:
    struct Key {
        int32_t hash;
        uint64_t serial;
        auto operator<=>(const Key &) const = default;
    };

    bool Takes(const ISpaceObject *object) const;
    void SortIn() const;

    uint32_t typeId_;
    mutable uint64_t changes_ = 0; // also the last serial number
    mutable std::map<Key, ISpaceObject *> objects_;
    mutable std::vector<ISpaceObject *> added_; // not sorted into objects_ yet
};

} // namespace kivo::world
