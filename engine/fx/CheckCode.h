#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

namespace kivo::fx {

// Identifies the version of an effect's define template. Anything that was compiled or cached with another code is
// outdated. All zeros if the template has none.
using CheckCode = std::array<uint8_t, 16>;

// Reads two hexadecimal digits for each byte. If the text does not begin with 32 digits, returns false and does not
// change `code`.
bool ParseCheckCode(std::string_view text, CheckCode *code);
std::string FormatCheckCode(const CheckCode &code); // upper-case digits

} // namespace kivo::fx
