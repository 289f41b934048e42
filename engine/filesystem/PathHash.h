#pragma once

#include "engine/common/Hash.h"

#include <string_view>

namespace kivo::filesystem {

// For maps with paths as keys. Case-sensitive.
struct PathHash {
    using is_transparent = void;
    size_t operator()(std::string_view path) const { return common::HashBytes(path.data(), path.size()); }
};

} // namespace kivo::filesystem
