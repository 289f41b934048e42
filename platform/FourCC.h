#pragma once

#include <cstdint>

namespace platform {

// Four letters as a number of a file: the first is its lowest byte.
constexpr uint32_t FourCC(const char (&text)[5]) {
    uint32_t code = 0;
    for (int index = 3; index >= 0; --index) code = code << 8 | uint8_t(text[index]);
    return code;
}

} // namespace platform
