#pragma once

#include <bit>
#include <cstdint>

namespace kivo::world {

// One bit for each object group of a scene. Files store the words: group g is bit 31 - g % 32 of word g / 32.
struct GroupMask {
    static constexpr uint32_t kGroupCount = 128;

    uint32_t words[4] = {};

    static constexpr GroupMask Of(uint32_t group) {
        GroupMask mask;
        mask.words[group / 32] = 0x80000000u >> group % 32;
        return mask;
    }

    constexpr bool operator==(const GroupMask &) const = default;
    constexpr GroupMask With(const GroupMask &other) const {
        GroupMask result = *this;
        for (int i = 0; i < 4; ++i) result.words[i] |= other.words[i];
        return result;
    }
    constexpr GroupMask Without(const GroupMask &other) const {
        GroupMask result = *this;
        for (int i = 0; i < 4; ++i) result.words[i] &= ~other.words[i];
        return result;
    }

    // Calls visit(group) for each group in the mask: word by word, and in each word from the lowest bit up.
    template <class Visit>
    constexpr void ForEachGroup(Visit visit) const {
        for (uint32_t word = 0; word < 4; ++word)
            for (uint32_t bits = words[word]; bits; bits &= bits - 1)
                visit(32 * word + 31 - uint32_t(std::countr_zero(bits)));
    }
};

} // namespace kivo::world
