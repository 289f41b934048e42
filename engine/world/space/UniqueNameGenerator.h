/*
 * Numbers names from a counter of its own, so they are unique only within one generator, whose
 * prefix must outlive it.
 */
#pragma once

#include "engine/world/space/ObjectName.h"

namespace kivo::world {

// Generates "prefix_0", "prefix_1", and so on.
class UniqueNameGenerator {
public:
    constexpr explicit UniqueNameGenerator(const char *prefix) : prefix_(prefix) {}

    bool HasPrefix() const { return prefix_ != nullptr; }
    ObjectName NextName() { return {prefix_, int32_t(count_++)}; }

private:
    const char *prefix_;
    uint32_t count_ = 0;
};

} // namespace kivo::world
