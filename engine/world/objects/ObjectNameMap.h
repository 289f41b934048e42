#pragma once

#include "engine/world/space/ISpaceObject.h"

#include <map>
#include <vector>

namespace kivo::world {

class IObjectQuery;

// Borrowed objects by the hashes of their names, which order as signed numbers; those of one hash in the order of
// their coming. An object keeps its name while it is listed. Many are never looked for, so they are sorted in when
// somebody asks.
class ObjectNameMap {
public:
    // TypeId::kNone takes objects of any kind.
    explicit ObjectNameMap(uint32_t typeId = TypeId::kNone) : typeId_(typeId) {}

    bool Add(ISpaceObject *object);
    bool Remove(ISpaceObject *object);
    ISpaceObject *Find(const char *name) const;
    // All of them without a name. The query may add and remove objects.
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
    mutable uint64_t changes_ = 0; // also the last serial
    mutable std::map<Key, ISpaceObject *> objects_;
    mutable std::vector<ISpaceObject *> added_; // behind those
};

} // namespace kivo::world
