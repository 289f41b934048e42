/*
 * Stores named integers and lets the caller decide whether a new value replaces an existing one.
 */
#include "engine/fx/DefineMap.h"

namespace kivo::fx {

bool DefineMap::Set(const std::string &name, int value, bool overwrite) {
    auto [entry, inserted] = values_.try_emplace(name, value);
    if (!inserted && overwrite) entry->second = value;
    return inserted || overwrite;
}

bool DefineMap::Get(const std::string &name, int *value) const {
    auto entry = values_.find(name);
    if (entry == values_.end()) return false;
    *value = entry->second;
    return true;
}

void DefineMap::Merge(const DefineMap &other, bool overwrite) {
    // Merging a map into itself has no effect, and Set should not work on the map being iterated.
    if (&other == this) return;
    for (const auto &[name, value] : other) Set(name, value, overwrite);
}

} // namespace kivo::fx
