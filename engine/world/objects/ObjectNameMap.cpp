/*
 * Collects new objects in a plain list and moves them into a sorted map when a search needs it.
 * Each change of the map raises a counter, which numbers the entries and tells a running query
 * that its iterator may be stale.
 */
#include "engine/world/objects/ObjectNameMap.h"

#include "engine/common/Hash.h"
#include "engine/world/objects/IObjectMgr.h"

namespace kivo::world {

namespace {

// Hashes from 0x80000000 up become negative, so they sort before the others.
int32_t HashOf(const char *name) { return int32_t(common::HashString(name)); }

} // namespace

bool ObjectNameMap::Takes(const ISpaceObject *object) const {
    return object && (typeId_ == TypeId::kNone || object->GetTypeId() == typeId_);
}

bool ObjectNameMap::Add(ISpaceObject *object) {
    if (!Takes(object)) return false;
    added_.push_back(object);
    return true;
}

void ObjectNameMap::SortIn() const {
    // Serials start at 1, so {hash, 0} lies before all entries with that hash, and {hash,
    // changes_} is never before the last one.
    for (ISpaceObject *object : added_) objects_.emplace(Key{int32_t(object->GetNameHash()), ++changes_}, object);
    added_.clear();
}

bool ObjectNameMap::Remove(ISpaceObject *object) {
    if (!Takes(object)) return false;
    // Undoes the latest Add without sorting.
    if (!added_.empty() && added_.back() == object) return added_.pop_back(), true;
    SortIn();
    // If many objects have the same name, search from both ends: trees are removed from the first child on, or released
    // from the last one.
    const auto hash = int32_t(object->GetNameHash());
    auto first = objects_.lower_bound({hash, 0}), end = objects_.upper_bound({hash, changes_});
    for (bool fromFront = true; first != end; fromFront = !fromFront) {
        const auto entry = fromFront ? first++ : --end;
        if (entry->second != object) continue;
        objects_.erase(entry);
        ++changes_;
        return true;
    }
    return false;
}

ISpaceObject *ObjectNameMap::Find(const char *name) const {
    if (!name) return nullptr;
    SortIn();
    const int32_t hash = HashOf(name);
    // The lowest serial belongs to the object that was added first.
    const auto found = objects_.lower_bound({hash, 0});
    return found != objects_.end() && found->first.hash == hash ? found->second : nullptr;
}

void ObjectNameMap::Query(IObjectQuery &query, const char *name) const {
    SortIn();
    const int32_t hash = HashOf(name);
    auto next = name ? objects_.lower_bound({hash, 0}) : objects_.begin();
    while (next != objects_.end() && (!name || next->first.hash == hash)) {
        // Copied, because the visit may remove the entry.
        const Key key = next->first;
        const uint64_t changes = changes_;
        if (!query.Visit(*next->second, -1)) return;
        SortIn();
        // After a change, continues from the key instead of the iterator. If {7, 3} removed
        // itself, the next entry may be {7, 4}. Objects added under the same hash get higher
        // serials, so they are visited too.
        next = changes == changes_ ? std::next(next) : objects_.upper_bound(key);
    }
}

} // namespace kivo::world
