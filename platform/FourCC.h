#pragma once

#include <cstdint>

namespace platform {

// A code of four letters as a number, as in file formats. The first letter is the lowest byte.
constexpr uint32_t FourCC(const char (&text)[5]) {
    uint32_t code = 0;
    for (int index = 3; index >= 0; --index) code = code << 8 | uint8_t(text[index]);
    return code;
}

} // namespace platform
