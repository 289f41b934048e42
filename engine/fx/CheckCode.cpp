/*
 * Converts check codes between 16 bytes and hexadecimal text; text written by FormatCheckCode can
 * be read back by ParseCheckCode.
 */
#include "engine/fx/CheckCode.h"

#include "engine/fx/IntegerRules.h"

namespace kivo::fx {

bool ParseCheckCode(std::string_view text, CheckCode *code) {
    CheckCode parsed;
    // Text after the 32nd digit is ignored.
    if (text.size() < 2 * parsed.size()) return false;
    for (size_t i = 0; i < parsed.size(); ++i) {
        uint32_t high = DigitValue(text[2 * i]), low = DigitValue(text[2 * i + 1]);
        if (high > 15 || low > 15) return false;
        // The digits '3' and 'A' give 3 << 4 | 10 = 0x3A.
        parsed[i] = uint8_t(high << 4 | low);
    }
    *code = parsed;
    return true;
}

std::string FormatCheckCode(const CheckCode &code) {
    constexpr char kDigits[] = "0123456789ABCDEF";
    std::string text;
    for (uint8_t byte : code) {
        text += kDigits[byte >> 4];
        text += kDigits[byte & 15];
    }
    return text;
}

} // namespace kivo::fx
