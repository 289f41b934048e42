#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// UTF-8 as 16-bit text and back, in a tenth of an EncodingConverter's time. A text that is shown whatever it holds is
// read by platform/Utf8.h.
namespace kivo::sys {

constexpr bool IsUtf8Trail(char byte) { return (uint8_t(byte) & 0xC0) == 0x80; }

// An invalid text converts to nothing: false, and `out` is empty. Characters above U+FFFF are surrogate pairs.
bool Utf8ToUtf16(std::string_view utf8, std::u16string &out);
bool Utf16ToUtf8(std::u16string_view utf16, std::string &out);

} // namespace kivo::sys
