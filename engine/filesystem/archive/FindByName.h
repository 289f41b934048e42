#pragma once

#include "engine/common/Hash.h"

#include <algorithm>
#include <string_view>

namespace kivo::filesystem {

// For indices that are ordered by `nameHash`: null when no entry has the path's hash, of several the first.
template <class Index>
auto FindByName(Index &index, std::string_view path) -> decltype(&*index.begin()) {
    using Hash = decltype(index.begin()->nameHash); // signed in some formats, and ordered as such
    auto hash = Hash(common::HashBytes(path.data(), path.size()));
    auto found = std::ranges::lower_bound(index, hash, {}, [](const auto &entry) { return entry.nameHash; });
    return found != index.end() && found->nameHash == hash ? &*found : nullptr;
}

} // namespace kivo::filesystem
