#pragma once

#include <cstdint>

namespace kivo::toolkit {

// Joins the bytes of code page 936, which come one a message, to characters.
class GbkJoiner {
public:
    // 0 while a second byte is missing; '?' for a pair that is no character.
    char16_t Add(uint8_t byte);

private:
    uint8_t lead_ = 0;
};

} // namespace kivo::toolkit
