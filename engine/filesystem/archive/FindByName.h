#pragma once

#include "engine/common/Hash.h"

#include <algorithm>
#include <string_view>

namespace kivo::filesystem {

// Finds an entry in an index that is sorted by `nameHash`. Returns the first one with the hash of the path, or null.
template <class Index>
auto FindByName(Index &index, std::string_view path) -> decltype(&*index.begin()) {
    using Hash = decltype(index.begin()->nameHash); // some formats sort it as a signed number
    auto hash = Hash(common::HashBytes(path.data(), path.size()));
    auto found = std::ranges::lower_bound(index, hash, {}, [](const auto &entry) { return entry.nameHash; });
    return found != index.end() && found->nameHash == hash ? &*found : nullptr;
}

} // namespace kivo::filesystem
