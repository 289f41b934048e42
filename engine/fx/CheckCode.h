#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

namespace kivo::fx {

// Identifies the version of an effect's define template. Whatever was compiled or cached under another one is stale.
// All zero when the template has none.
using CheckCode = std::array<uint8_t, 16>;

// Two hexadecimal digits a byte, first byte first. False, with `code` unwritten, unless the text begins with 32 digits.
bool ParseCheckCode(std::string_view text, CheckCode *code);
std::string FormatCheckCode(const CheckCode &code); // upper-case digits

} // namespace kivo::fx
