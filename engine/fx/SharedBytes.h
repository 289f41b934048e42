#pragma once

#include <cstdint>
#include <memory>
#include <string>

namespace kivo::fx {

// Converts bytes to the form that the cache and the compiled forms use, without copying them. Never null.
inline std::shared_ptr<char> ShareBytes(std::string bytes, uint32_t *size) {
    auto owner = std::make_shared<std::string>(std::move(bytes));
    *size = uint32_t(owner->size());
    return {owner, owner->data()};
}

} // namespace kivo::fx
