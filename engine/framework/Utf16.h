#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Converts between UTF-8 and UTF-16, ten times as fast as EncodingConverter. For text that must be displayed even if it
// is invalid, use platform/Utf8.h.
namespace kivo::sys {

constexpr bool IsUtf8Trail(char byte) { return (uint8_t(byte) & 0xC0) == 0x80; }

// If the text is invalid, these return false and clear `out`. Characters above U+FFFF are surrogate pairs.
bool Utf8ToUtf16(std::string_view utf8, std::u16string &out);
bool Utf16ToUtf8(std::u16string_view utf16, std::string &out);

} // namespace kivo::sys
