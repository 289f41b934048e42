#pragma once

#include <cstdint>
#include <string_view>

namespace platform {

// Removes the first character from `text`, which must not be empty, and returns it. Returns U+FFFD for a byte that does
// not begin a valid character. Does not use the heap.
inline char32_t TakeUtf8Character(std::string_view &text) {
    constexpr char32_t kReplacement = 0xFFFD;
    const auto lead = uint8_t(text[0]);
    text.remove_prefix(1);
    if (lead < 0x80) return lead;
    const size_t followers = lead > 0xF4 ? 0 : lead >= 0xF0 ? 3 : lead >= 0xE0 ? 2 : lead >= 0xC2 ? 1 : 0;
    if (!followers || text.size() < followers) return kReplacement;
    char32_t character = lead & (0x3F >> followers);
    for (char byte : text.substr(0, followers)) {
        if ((byte & 0xC0) != 0x80) return kReplacement;
        character = character << 6 | (byte & 0x3F);
    }
    text.remove_prefix(followers);
    return character;
}

} // namespace platform
