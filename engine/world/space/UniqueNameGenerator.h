#pragma once

#include "engine/framework/SharedString.h"

#include <cstdint>
#include <string>

namespace kivo::world {

// Gives "prefix_0", "prefix_1", and so on.
class UniqueNameGenerator {
public:
    constexpr explicit UniqueNameGenerator(const char *prefix) : prefix_(prefix) {}

    bool HasPrefix() const { return prefix_ != nullptr; }
    common::SharedString NextName() {
        return common::SharedString(std::string(prefix_) + '_' + std::to_string(int32_t(count_++)));
    }

private:
    const char *prefix_;
    uint32_t count_ = 0;
};

} // namespace kivo::world
